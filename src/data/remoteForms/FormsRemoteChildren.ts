import type { RestStorage } from "../../base/records/RestStorage";
import { TreeCollection } from "../../base/records/TreeCollection";
import { Config } from "../../core/settings/Config";
import { apiStorage } from "../apiStorage";
import { FormIO } from "./FormIO";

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

/** The topmost documents come open. Where one has a thumbnail, all beside it leave room for theirs. */
function prepareRoots(roots: Row[]): Row[] {
  return alike(roots).map((root) => ({
    ...root,
    expanded: true,
    ...(Array.isArray(root.children) && { children: alike(root.children) }),
  }));
}

function alike(siblings: Row[]): Row[] {
  const thumbnailVisible = siblings.some(({ thumbnail }) => thumbnail);
  return siblings.map((sibling) => ({ ...sibling, thumbnailVisible }));
}
