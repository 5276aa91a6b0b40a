import { registerType, type Settings } from "../../../../ui/Component";
import { ButtonColumn } from "./ButtonColumn";

const passedOn = ["linkType", "foreignKeyTemplateId", "foreignKeyTpl", "dataViewId", "dataViewName"];

/** Opens a document or a data view that belongs to the row. */
class FormLinkColumn extends ButtonColumn {
  protected override get button(): Settings & { xtype: string } {
    const link = Object.fromEntries(passedOn.map((name) => [name, this.get(name)]));
    return { xtype: "vexo-formlink", ...link };
  }
}

registerType("vexo-formlinkcol", FormLinkColumn);
