import { groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { isSameData } from "../values/isSameData";
import { controlType } from "./controlTypes";
import { groupIds, idsIn, type KnownId } from "./movedKeys";
import type { PageComponent } from "./PageComponent";
import { nameOfButton } from "./radioButtons";
import { getPagesTranslated, type Translations } from "./translations";
import { walkPages } from "./walkPages";

/** Some settings of a component. What was unset is null. */
type Settings = Readonly<Record<string, unknown>>;

/** What a template said until it was changed. Documents that were begun before go on saying it. */
export interface FormerSettings {
  /** The template's `lastChange` from then on. */
  until: string;
  /** Of each component, by its item id, those settings that are others now. */
  fields: Record<string, Settings>;
  /** What renamed radio buttons were called, by their item ids. Documents say the present name. */
  answers?: Record<string, unknown>;
}

/** A template's own file, such as the picture that a drawing begins with. */
export interface TemplateFile {
  /** The item id of its component. */
  key: string;
  property?: string;
  fileId?: string | null;
}

export interface ChangingTemplate<File extends TemplateFile = TemplateFile> {
  readonly pages?: readonly PageComponent[];
  readonly translations?: Translations;
  readonly files?: readonly File[];
  /** The earliest first. */
  readonly formerProposals?: readonly FormerSettings[];
}

export interface BegunDocument {
  readonly begunWith?: string;
  readonly proposedNames?: Readonly<Record<string, string>>;
}

/** The first templates that kept what their fields had proposed left out what was unset. */
const noProposal: Settings = { value: null, checked: null };

/** Nobody can correct a read-only value: it meets the limits that it was entered under. */
const LIMITS = ["maxLength", "maxValue", "minValue", "regex", "vtype"];

/**
 * A changed template that knows what it said before.
 * @param gone what it has no more, the latest last
 */
export function withFormerSettings<T extends ChangingTemplate & { lastChange: string }>(
  template: T,
  before: ChangingTemplate,
  gone: readonly KnownId[] = [],
): T {
  const [had, has] = [before, template].map(componentsIn);
  const fields = Object.fromEntries(
    [...new Map([...had, ...has])].flatMap(([itemId, { xtype }]) => {
      const { proposals = [], lasting = [] } = controlType(xtype);
      const [former, present] = [had.get(itemId), has.get(itemId)];
      const limits = present?.readOnly ? LIMITS : [];
      // In documents of before, a field that was added proposes nothing; all else about it is as it is now.
      const changed = (former ? [...proposals, ...lasting, ...limits] : proposals).filter(
        (name) =>
          (!present && lasting.includes(name)) || // a field that takes over its data key needs all of them
          !isSameData(settingOf(former, name), settingOf(present, name)),
      );
      return changed.length > 0
        ? [[itemId, Object.fromEntries(changed.map((name) => [name, settingOf(former, name)]))]]
        : [];
    }),
  );
  const answers = Object.fromEntries(
    [...had].flatMap(([itemId, former]) => {
      const present = former.xtype === "radio" && has.get(itemId);
      const name = nameOfButton(former);
      return present && nameOfButton(present) !== name ? [[itemId, name]] : [];
    }),
  );
  const { formerProposals = [] } = before;
  const isSame = [fields, answers].every((all) => Object.keys(all).length === 0);
  const past = isSame
    ? formerProposals
    : [...formerProposals, { until: template.lastChange, fields, answers }];
  const heirs = heirsOf(gone, template, before);
  if (!heirs.length) return { ...template, formerProposals: past };
  const handOn = ({ fields, ...settings }: FormerSettings): FormerSettings => {
    const inherited = heirs.flatMap(({ itemId, former }) => {
      const { lasting = [] } = controlType(has.get(itemId)?.xtype ?? "");
      const meant = Object.entries(fields[former] ?? {}).filter(([name]) => lasting.includes(name));
      return meant.length > 0 ? [[itemId, { ...fields[itemId], ...Object.fromEntries(meant) }]] : [];
    });
    return { ...settings, fields: { ...fields, ...Object.fromEntries(inherited) } };
  };
  return { ...template, formerProposals: past.map(handOn) };
}

/** The fields that have taken over the data key of one that is gone, and show its values, each with the item id of that one. */
function heirsOf(gone: readonly KnownId[], template: ChangingTemplate, before: ChangingTemplate) {
  const owners = new Map(gone.map(({ id, itemId }) => [id, itemId]));
  const had = groupIds(idsIn(before.pages), "itemId", "id");
  return idsIn(template.pages).flatMap(({ id, itemId }) => {
    const former = owners.get(id);
    return former && !had.get(itemId)?.includes(id) ? [{ itemId, former }] : [];
  });
}

/** A document's pages in the given language, with what its template said when the document was begun. */
export function pagesOf(
  document: BegunDocument,
  template: ChangingTemplate,
  language?: string | null,
): PageComponent[] {
  const copy = getPagesTranslated(template.pages ?? [], template.translations ?? {}, language);
  const former = saidBefore(document, template);
  const { proposedNames = {} } = document;
  if (!former.size && !Object.keys(proposedNames).length) return copy;
  walkPages(copy, (component) => {
    const { files: _, ...settings } = former.get(component.itemId ?? "") ?? {};
    for (const name in settings) component[name] = settings[name] ?? undefined;
    const proposedName = proposedNames[component.itemId ?? ""];
    if (proposedName) component.proposedName = proposedName;
  });
  return copy;
}

/** The template's own files for a document: those that lay there when it was begun. */
export function templateFilesOf<File extends TemplateFile>(
  document: BegunDocument,
  template: ChangingTemplate<File>,
): File[] {
  const former = [...saidBefore(document, template)].filter(([, { files }]) => files !== undefined);
  const replaced = new Set(former.map(([itemId]) => itemId));
  const present = (template.files ?? []).filter(({ key }) => !replaced.has(key));
  return [
    ...present,
    ...former.flatMap(([key, { files }]) =>
      ((files as File[] | null) ?? []).map((file) => ({ ...file, key })),
    ),
  ];
}

/** What a radio button was called before, the latest first. */
export function formerNames(itemId = "", { formerProposals = [] }: ChangingTemplate): unknown[] {
  return formerProposals.flatMap(({ answers }) => answers?.[itemId] ?? []).reverse();
}

/** The files that documents of before still show. */
export function formerFiles<File extends TemplateFile>({
  formerProposals = [],
}: ChangingTemplate<File>): File[] {
  const settings = formerProposals.flatMap(({ fields }) => Object.values(fields));
  return settings.flatMap(({ files }) => (files as File[] | null | undefined) ?? []);
}

function saidBefore(
  { begunWith = "" }: BegunDocument,
  { formerProposals = [] }: ChangingTemplate,
): ReadonlyMap<string, Settings> {
  const former = new Map<string, Settings>();
  for (const { fields } of formerProposals.filter(({ until }) => begunWith < until).reverse())
    for (const [itemId, settings] of Object.entries(fields)) {
      const isEmpty = Object.keys(settings).length === 0;
      former.set(itemId, { ...former.get(itemId), ...(isEmpty ? noProposal : settings) });
    }
  return former;
}

/** What can hold data, by item id, with the files that the template has for it. */
function componentsIn({ pages = [], files = [] }: ChangingTemplate): ReadonlyMap<string, PageComponent> {
  const filesOf = groupBy(files, ({ key }) => key);
  return new Map(
    walkPages(pages, (component): [string, PageComponent] | undefined => {
      const { itemId, key } = component;
      const own = filesOf.get(itemId ?? "")?.map(({ key, property, fileId }) => ({ key, property, fileId }));
      return itemId && key ? [itemId, { ...component, files: own }] : undefined;
    }),
  );
}

function settingOf(component: PageComponent | undefined, name: string): unknown {
  const value = component?.[name];
  return isBlank(value) || value === false ? null : value;
}
