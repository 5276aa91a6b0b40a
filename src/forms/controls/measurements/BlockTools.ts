import { action, observableRef } from "mobx";
import { create, registerType, type Settings, settings } from "../../../ui/Component";
import "../../../ui/fields/NumberField";
import { TagField } from "../../../ui/fields/TagField";
import type { BlockTable } from "./BlockTable";

/** The fields above a table by which people choose its blocks. */
export class BlockTools {
  readonly blocks: BlocksField;
  readonly size;
  /** While a group is being put together. */
  @observableRef accessor group: BlocksField | undefined;

  constructor(readonly table: BlockTable) {
    const { blocks, blockSize, blockSizeLimit, blockEmptyText } = table;
    this.blocks = this.#createField({
      itemId: "fldBlocks",
      value: blocks,
      emptyText: blockEmptyText,
      ariaLabel: blockEmptyText ?? "Columns",
    });
    this.blocks.on("change", (field) => table.changeBlocks(field.chosen.map(String)));

    const common = {
      itemId: "fldBlockSize",
      width: 90,
      ariaLabel: "Values",
      editable: false,
      hideTrigger: false,
    };
    this.size = create(
      "numberfield",
      { ...common, value: blockSize, minValue: 1, maxValue: Math.max(blockSizeLimit, blockSize) },
      table,
    );
    this.size.on("change", (_, size) => table.changeBlockSize(Number(size)));
  }

  /** Shows what the table has got in another way. */
  show(): void {
    const { blocks, blockSize } = this.table;
    this.blocks.silently(() => this.blocks.setValue(blocks));
    this.size.silently(() => this.size.setValue(blockSize));
  }

  @action
  openGroup(): void {
    this.group = this.#createField({
      emptyText: "Create new group by selecting multiple items...",
      items: this.blocks.items,
    });
  }

  /** Several names become one block. */
  createGroup(): void {
    this.group?.leave(); // a name that was typed last counts, too
    const name = [...(this.group?.chosen ?? [])].sort().join(" | ");
    this.closeGroup();
    const { blocks } = this.table;
    if (name && !blocks.includes(name)) this.blocks.setValue([...blocks, name]);
  }

  @action
  closeGroup(): void {
    this.group?.destroy();
    this.group = undefined;
  }

  flush(): void {
    this.blocks.flush();
    this.size.flush();
  }

  destroy(): void {
    this.closeGroup();
    this.blocks.destroy();
    this.size.destroy();
  }

  #createField(settings: Settings): BlocksField {
    const { blockOptions, blockDataListT, blockForceSelection } = this.table;
    const options = blockOptions.split(",").map((option) => option.trim());
    const items = options.filter(Boolean).map((t) => ({ t }));
    const list = { items, dataListT: blockDataListT, forceSelection: blockForceSelection };
    const hideTrigger = items.length === 0 && !blockDataListT;
    return create("vexo-blocksfield", { ...list, hideTrigger, ...settings }, this.table);
  }
}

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
