import { registerType, settings } from "../../../ui/Component";
import { TagField } from "../../../ui/fields/TagField";

const blocksSettings = {
  /** Typed names count as they are: the best match is only taken when it is chosen. */
  autoSelect: false,
  createNewOnEnter: true,
  createNewOnBlur: true,
};

/** The names of a table's blocks: picked from a list, or typed. */
export class BlocksField extends settings(blocksSettings, TagField) {
  override init(): void {
    if (this.forceSelection) this.set({ createNewOnEnter: false, createNewOnBlur: false, autoSelect: true });
    super.init();
  }
}

registerType("vexo-blocksfield", BlocksField);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    "vexo-blocksfield": typeof BlocksField;
  }
}
