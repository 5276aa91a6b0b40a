import type { FormAccess } from "../forms/FormAccess.ts";
import type { FormCounts } from "../store/FormTable.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";

/**
 * What the stand-in for the report service shows, whatever a report's file holds: the documents that the caller may
 * see, of one template or of all, counted in three ways.
 */
export async function figuresOf(access: FormAccess, onlyTemplateId?: string) {
  const { store, caller } = access;
  const filter = onlyTemplateId ? store.forms.has("template", [onlyTemplateId]) : undefined;
  const { total, counts } = await access.select(filter).countEach();
  const isOwn = ({ tenantId }: { tenantId: string }) => tenantId === caller.tenantId;
  const templates = visibleTemplates(store, caller).map(({ templateId, name }) => ({ templateId, name }));

  function page(name: string, key: keyof FormCounts["counts"], labels: [id: string, label?: string][]) {
    const bars = labels
      .map(([id, label]) => ({ label, count: counts[key]?.[id] ?? 0 }))
      .filter(({ count }) => count > 0)
      .sort((a, b) => b.count - a.count);
    return { name, bars };
  }

  return {
    total,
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
