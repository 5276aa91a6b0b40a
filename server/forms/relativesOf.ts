import type { Item } from "../store/Collection.ts";
import { ancestorsOf } from "./attachmentsOf.ts";
import type { Form } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";

/** The family of a document: its eldest ancestors, each with all that was made from it. */
export function relativesOf(form: Form, access: FormAccess, describe: (form: Form) => Item): Item[] {
  const family = [form, ...ancestorsOf(form, access)];
  const ids = new Set(family.map(({ formId }) => formId));
  const eldest = family.filter(({ content }) => !content.parentIds.some((id) => ids.has(id)));
  const expanded = new Set<string>();
  return (eldest.length ? eldest : [form]).map((each) => withChildren(each, [each.formId]));

  /**
   * Documents can be made from one another in a circle, so none comes again beneath itself. One with several parents
   * shows its children once: the lines would double with every generation.
   */
  function withChildren(parent: Form, line: string[]): Item {
    if (expanded.has(parent.formId)) return { ...describe(parent), children: [] };
    expanded.add(parent.formId);
    const children = access.by("parent", parent.formId).filter((child) => !line.includes(child.formId));
    return {
      ...describe(parent),
      children: children.map((child) => withChildren(child, [...line, child.formId])),
    };
  }
}
