import type { Form } from "../records/Form.ts";
import type { Item } from "../records/Item.ts";
import { doInPortions } from "../store/inPortions.ts";
import type { FormAccess } from "./FormAccess.ts";

type Relative = { item: Item } & Record<"parentIds" | "childIds", string[]>;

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
  const found = new Map<string, Relative>();
  const add = (each: Form) => {
    const { parentIds } = each.content;
    if (!found.has(each.formId)) found.set(each.formId, { item: describe(each), parentIds, childIds: [] });
  };
  /** Both go on with those that are found meanwhile. */
  function* parents() {
    for (const { parentIds } of found.values()) yield* parentIds;
  }
  function* children() {
    for (const [id, { childIds }] of found)
      for (const child of store.forms.each("parent", id)) yield { child, childIds };
  }
  add(form);
  await doInPortions(store, parents(), (id) => {
    const parent = found.has(id) ? undefined : store.forms.get(id);
    if (parent && access.may("view", parent)) add(parent);
  });
  const hasParent = ({ parentIds }: Relative) => parentIds.some((id) => found.has(id));
  const eldest = [...found].flatMap(([id, each]) => (hasParent(each) ? [] : id));
  await doInPortions(store, children(), ({ child, childIds }) => {
    if (!access.may("view", child)) return;
    childIds.push(child.formId);
    add(child);
  });
  return treesOf(found, eldest.length ? eldest : [form.formId]);
}

function treesOf(found: ReadonlyMap<string, Relative>, eldest: string[]): Item[] {
  const expanded = new Set<string>();
  const line = new Set<string>();
  return eldest.map(withChildren);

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
