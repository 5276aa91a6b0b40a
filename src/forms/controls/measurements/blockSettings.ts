import { optional } from "../../../ui/Component";
import { titleSettings } from "../boxes/Panel";

/** What all tables of blocks have in common, as templates set it. */
export const blockSettings = {
  ...titleSettings,
  /** The rows that the document has, until they are loaded; true once there is anything. */
  value: undefined as unknown,
  /** Names of what is measured in each row, in order. */
  blocks: [] as readonly string[],
  /** How many values a block has. */
  blockSize: 1,
  /** How many of them stand side by side at the most; the user can't add more. */
  blockSizeLimit: 10,
  /** Sizes of blocks that differ from one another. */
  blockSizeByItem: new Map() as ReadonlyMap<string, number>,
  blockSizeAdjust: false,

  toolbar: false,
  /** Names that are offered, separated by commas, or the key of the data that they come from. */
  blockOptions: "",
  blockDataListT: optional<string>(),
  blockForceSelection: false,
  blockEmptyText: optional<string>(),
  rowEmptyText: optional<string>(),
  blocksEditable: true,
  enableGroups: false,
  enableRowMove: false,
  /** Only values can be changed, not what they are measured against. */
  parametersReadOnly: false,
  /** Draws every row: for print. */
  drawsAll: false,
  /** What the document holds can't be shown; it stays as it is. */
  isUnreadable: false,
};
