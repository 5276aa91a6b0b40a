import type { Reason } from "../../base/records/Entity";
import type { RestStorage } from "../../base/records/RestStorage";
import { TreeCollection } from "../../base/records/TreeCollection";
import { Config } from "../../core/settings/Config";
import { apiStorage } from "../apiStorage";
import { FormIO } from "./FormIO";
import { FormsRemote } from "./FormsRemote";

type Row = Record<string, unknown>;

/** What one document was made from, and what was made from it. */
class FormsRemoteChildrenCollection extends TreeCollection<FormIO> {
  readonly #storage: RestStorage<FormIO>;

  constructor() {
    const storage = apiStorage<FormIO>("form/", { root: "children", idInPath: false, reshape: prepareRoots });
    super(FormIO, { id: "FormsRemoteChildren", storage });
    this.#storage = storage;
  }

  /** The next load reads the tree of this document. */
  changeUrl(formId: string): void {
    this.#storage.url = `${Config.apiUrl}form/${encodeURIComponent(formId)}/tree`;
  }
}

export const FormsRemoteChildren = new FormsRemoteChildrenCollection();

/** Every record that shows a document of the server: its row in the list, and its nodes in the tree. */
export function listedAs(formId: string | undefined): FormIO[] {
  const row = FormsRemote.find(formId);
  const nodes = FormsRemoteChildren.nodes.filter((node) => node.formId === formId);
  return row ? [row, ...nodes] : nodes;
}

/** Fields that describe a record's place, not the document. */
const ownFields = ["children", "hasTree", "leaf", "thumbnailVisible"];

FormsRemote.events.on("update", syncRecord);
FormsRemoteChildren.events.on("update", syncRecord);

/** Keeps list and tree alike. Values that come back are there already, so nothing loops. */
function syncRecord(source: FormIO, names: readonly string[], reason: Reason): void {
  if (reason === "commit" || reason === "reject" || !FormsRemoteChildren.nodes.length) return;
  const shared = names.filter((name) => !ownFields.includes(name));
  const values = Object.fromEntries(shared.map((name) => [name, source.get(name) ?? null]));
  for (const twin of listedAs(source.formId)) if (twin !== source) twin.load(values);
}

/** The topmost documents come open. */
function prepareRoots(roots: Row[]): Row[] {
  return alike(roots).map((root) => ({ ...root, expanded: true }));
}

/** At every level: where one document has a thumbnail, all beside it leave room for theirs. */
function alike(siblings: Row[]): Row[] {
  const thumbnailVisible = siblings.some(({ thumbnail }) => thumbnail);
  return siblings.map((sibling) => ({
    ...sibling,
    thumbnailVisible,
    ...(Array.isArray(sibling.children) && { children: alike(sibling.children) }),
  }));
}
