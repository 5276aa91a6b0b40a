import { isBlank } from "../values/isEmpty";
import { isSameData } from "../values/isSameData";
import { controlType } from "./controlTypes";
import type { PageComponent } from "./PageComponent";
import { getPagesTranslated, type Translations } from "./translations";
import { walkPages } from "./walkPages";

/** What a field shows while its document holds nothing for it. */
type Proposal = { value?: unknown; checked?: unknown };

/** What fields proposed until their template was changed. Documents that were begun before go on saying it. */
export interface FormerProposals {
  /** The template's `lastChange` from then on. */
  until: string;
  /** By the item ids of those fields that propose something else now. */
  fields: Record<string, Proposal>;
}

interface ProposingTemplate {
  readonly pages?: readonly PageComponent[];
  /** The earliest first. */
  readonly formerProposals?: readonly FormerProposals[];
}

/** Nobody fills these in: they belong to the page, as labels do. */
const notices = ["displayfield", "infofield", "vexo-qrcode"];

/** A changed template that knows what its fields proposed before. */
export function withFormerProposals<T extends ProposingTemplate & { lastChange: string }>(
  template: T,
  before: ProposingTemplate,
): T {
  const [had, has] = [before, template].map(({ pages = [] }) => proposingFields(pages));
  const changed = [...new Map([...had, ...has])].filter(([itemId, { xtype }]) => {
    const isNewNotice = !had.has(itemId) && notices.includes(xtype);
    return !isNewNotice && !isSameData(proposalOf(had.get(itemId)), proposalOf(has.get(itemId)));
  });
  const { formerProposals = [] } = before;
  if (!changed.length) return { ...template, formerProposals };
  const fields = Object.fromEntries(changed.map(([itemId]) => [itemId, proposalOf(had.get(itemId))]));
  return { ...template, formerProposals: [...formerProposals, { until: template.lastChange, fields }] };
}

/** A document's pages in the given language, with what its template proposed when the document was begun. */
export function pagesOf(
  { begunWith = "" }: { readonly begunWith?: string },
  {
    pages = [],
    formerProposals = [],
    translations = {},
  }: ProposingTemplate & { translations?: Translations },
  language?: string | null,
): PageComponent[] {
  const copy = getPagesTranslated(pages, translations, language);
  const since = formerProposals.filter(({ until }) => begunWith < until);
  const former = new Map(since.toReversed().flatMap(({ fields }) => Object.entries(fields)));
  walkPages(copy, (component) => {
    const proposal = former.get(component.itemId ?? "");
    if (proposal) Object.assign(component, proposalOf(proposal));
  });
  return copy;
}

function proposingFields(pages: readonly PageComponent[]): ReadonlyMap<string, PageComponent> {
  return new Map(
    walkPages(pages, (component): [string, PageComponent] | undefined => {
      const { xtype, itemId, key, value, checked } = component;
      const isProposing = key && controlType(xtype).isFormField && (!isBlank(value) || checked);
      return itemId && isProposing ? [itemId, component] : undefined;
    }),
  );
}

function proposalOf({ value, checked }: Partial<PageComponent> = {}): Proposal {
  return { value, checked };
}
