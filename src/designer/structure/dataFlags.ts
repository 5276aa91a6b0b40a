import { UI } from "../../ui/UI";
import { type FilteredTemplate, getSource } from "../filter/Filter";
import { type DataFlag, dataFlags, type FormEditorNode } from "../page/FormEditorNode";

/** Turns a flag over: on a field, or on all fields in a box. Returns whether anything has changed. */
export function toggleFlag(clicked: FormEditorNode, flag: DataFlag, template: FilteredTemplate): boolean {
  const nodes = downToGroups(clicked);
  const isWanted = !nodes.some((node) => isFlaggable(node) && node[flag]);
  const changed = nodes.filter((node) => {
    const isSet = isWanted && isFlaggable(node);
    return isSet !== node[flag] && (!isSet || mayFlag(node, flag, template));
  });
  for (const node of changed) node.set({ [flag]: !node[flag] });
  return changed.length > 0;
}

export function isFlaggable({ hasKey, leaf, shallow, xtype }: FormEditorNode): boolean {
  return hasKey && (leaf || shallow) && xtype !== "attachmentbutton" && xtype !== "vexo-attachmentcol";
}

/** Why a node can't do without its name, if it can't. */
export function needForName(node: FormEditorNode): string | undefined {
  const below = node.withDescendants.slice(1);
  if (below.some((each) => dataFlags.some((flag) => each[flag]))) return "Checked fields must have a name.";
  return node.export ? "Fields marked for export must have a name defined." : undefined;
}

/** A shallow group carries the flags of what it holds. */
function downToGroups(node: FormEditorNode): FormEditorNode[] {
  return [node, ...(node.shallow ? [] : node.children.flatMap(downToGroups))];
}

function mayFlag(field: FormEditorNode, flag: DataFlag, template: FilteredTemplate): boolean {
  if ([field, ...field.ancestors].some(({ hasKey, keyName }) => hasKey && !keyName))
    UI.ghostMsg("Checked fields including their parents must have a name.");
  else if (flag === "indexed" && getSource(field, template))
    UI.ghostMsg("Fields with source key cannot be indexed.");
  else return true;
  return false;
}
