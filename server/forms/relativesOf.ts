import type { Item } from "../store/Collection.ts";
import { doInPortions } from "../store/inPortions.ts";
import type { Form } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";

/**
 * The family of a document: its eldest ancestors, each with all that was made from it. There can be thousands, so they are
 * read in portions.
 */
export async function relativesOf(
  form: Form,
  access: FormAccess,
  describe: (form: Form) => Item,
): Promise<Item[]> {
  const { store } = access;
  const parentsOf = new Map([[form.formId, form.content.parentIds]]);
  /** Goes on with those that are found meanwhile. */
  function* parents() {
    for (const ids of parentsOf.values()) yield* ids;
  }
  await doInPortions(store, parents(), (id) => {
    const parent = parentsOf.has(id) ? undefined : store.forms.get(id);
    if (parent && access.may("view", parent)) parentsOf.set(id, parent.content.parentIds);
  });
  const above = [...parentsOf].flatMap(([id, ids]) => (ids.some((each) => parentsOf.has(each)) ? [] : id));
  const eldest = above.length ? above : [form.formId];

  const found = new Map<string, { item: Item; childIds: string[] }>();
  const add = (each: Form) => found.set(each.formId, { item: describe(each), childIds: [] });
  await doInPortions(store, eldest, (id) => {
    const each = store.forms.get(id);
    if (each) add(each);
  });
  function* children() {
    for (const [id, { childIds }] of found)
      for (const child of store.forms.each("parent", id)) yield { child, childIds };
  }
  await doInPortions(store, children(), ({ child, childIds }) => {
    if (!access.may("view", child)) return;
    childIds.push(child.formId);
    if (!found.has(child.formId)) add(child);
  });
  return treesOf(found, eldest);
}

function treesOf(found: ReadonlyMap<string, { item: Item; childIds: string[] }>, eldest: string[]): Item[] {
  const expanded = new Set<string>();
  const line = new Set<string>();
  return eldest.filter((id) => found.has(id)).map(withChildren);

  /**
   * Documents can be made from one another in a circle, so none comes again beneath itself. One with several parents
   * shows its children once: the lines would double with every generation.
   */
  function withChildren(id: string): Item {
    const { item, childIds } = found.get(id)!;
    if (expanded.has(id)) return { ...item, children: [] };
    expanded.add(id);
    line.add(id);
    const children = childIds.filter((childId) => !line.has(childId)).map(withChildren);
    line.delete(id);
    return { ...item, children };
  }
}
