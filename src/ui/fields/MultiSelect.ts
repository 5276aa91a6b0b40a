import { registerType, settings } from "../Component";
import { TagField } from "./TagField";

const multiSelectSettings = {
  /** What the field says of its choice: nothing, all names, or the first name and how many more there are. */
  summary: "none" as "none" | "names" | "count",
};

/** A small drop-down to tick several items in. Without a summary it always shows its placeholder. */
export class MultiSelect extends settings(multiSelectSettings, TagField) {
  /** What stands in the field while nothing is typed. */
  get summaryText(): string {
    const names = this.summary === "none" ? [] : this.chosen.map((value) => this.textOf(value));
    if (this.summary === "names" || names.length < 2) return names.join(this.delimiter);
    return `${names[0]} +${names.length - 1}`;
  }
}

registerType("vexo-multiselect", MultiSelect);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-multiselect": typeof MultiSelect;
  }
}
