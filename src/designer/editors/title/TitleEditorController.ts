import { action, observable } from "mobx";
import type { Template } from "../../../data/templates/Template";
import { ViewController } from "../../../ui/screens";
import { type FieldRow, fieldChoices, fieldList } from "../fieldList";

export type Pattern = "titleTpl" | "fileTpl";

/** The patterns of a document's title and of its file name, and the field that gives its thumbnail. */
export class TitleEditorController extends ViewController<{ template: Template }> {
  readonly template = this.inputs.template;
  readonly availableFields = fieldList(this.template, "Available Fields", { dragsRows: true });
  readonly availableImageFields = fieldChoices(this.template)
    .filter(({ type }) => type === "file")
    .map(({ key, labelled }) => ({ key, description: labelled }));
  /** With names in place of keys. */
  @observable accessor titleTpl = this.template.translateFormulaKeyToName(this.template.titleTpl ?? "");
  @observable accessor fileTpl = this.template.translateFormulaKeyToName(this.template.fileTpl ?? "");

  get fileTplDefault(): string {
    return `${this.template.name}_${this.titleTpl}`;
  }

  @action
  setPattern(pattern: Pattern, typed: string): void {
    if (typed === this[pattern]) return;
    this[pattern] = typed;
    const stored = this.template.translateFormulaNameToKey(typed);
    this.#store(pattern, pattern === "titleTpl" ? stored : stored || null);
  }

  /** Appends a field's placeholder: its name, or its key where no name leads to it. */
  addField(pattern: Pattern, { dataKey }: FieldRow): void {
    this.setPattern(pattern, this[pattern] + this.template.translateFormulaKeyToName(`{${dataKey}}`));
  }

  setThumbnailKey(key: string | null): void {
    this.#store("thumbnailKey", key || null);
  }

  #store(name: Pattern | "thumbnailKey", value: string | null): void {
    if ((value || null) !== (this.template[name] || null))
      this.template.setByName({ [name]: value, dirty: true });
  }
}
