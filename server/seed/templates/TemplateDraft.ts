import type { ListBinding, Repeater } from "../../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import type { Item } from "../../records/Item.ts";

/** What the example templates say themselves; the rest follows from it. */
export interface TemplateDraft extends Item {
  name: string;
  /** Components need no item id here: it is made of their data key, such as "_findings-defect". */
  pages: PageComponent[];
  /** The lists that components offer, by the components' item ids. */
  lists?: Record<string, Pick<ListBinding, "listId" | "type">>;
  repeaters?: Repeater[];
}
