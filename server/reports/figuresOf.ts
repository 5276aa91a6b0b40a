import type { FormAccess } from "../forms/FormAccess.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";

/**
 * What the stand-in for the report service shows, whatever a report's file holds: the documents that the caller may
 * see, of one template or of all, counted in three ways.
 */
export function figuresOf(access: FormAccess, onlyTemplateId?: string) {
  const { store, caller } = access;
  const { forms } = store;
  const filter = onlyTemplateId ? forms.has("template", [onlyTemplateId]) : undefined;
  const isOwn = ({ tenantId }: { tenantId: string }) => tenantId === caller.tenantId;
  const templates = visibleTemplates(store, caller).map(({ templateId, name }) => ({ templateId, name }));

  function page(name: string, key: "template" | "tag" | "owner", labels: [id: string, label?: string][]) {
    const bars = labels
      .map(([id, label]) => ({ label, count: access.select(filter, forms.has(key, [id])).count() }))
      .filter(({ count }) => count > 0)
      .sort((a, b) => b.count - a.count);
    return { name, bars };
  }

  return {
    total: access.select(filter).count(),
    templates,
    pages: [
      page(
        "By template",
        "template",
        templates.map(({ templateId, name }) => [templateId, name]),
      ),
      page(
        "By tag",
        "tag",
        store.tags.where(isOwn).map(({ tagId, name }) => [tagId, name]),
      ),
      page(
        "By owner",
        "owner",
        store.users.where(isOwn).map(({ userId, name }) => [userId, name]),
      ),
    ],
  };
}
