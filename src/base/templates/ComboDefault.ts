import { Collection } from "../records/Collection";
import { value } from "../records/fields";
import { record } from "../records/record";

/** An item to choose: the text shown and the value behind it. */
class ComboItem extends record({ t: value(), v: value() }) {}

/** The empty item list of a field that has none of its own. Each field makes its own. @public */
export class ComboDefault extends Collection<ComboItem> {
  constructor() {
    super(ComboItem);
  }
}
