import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { NOT_DETECTED } from "../../src/base/templates/controlTypes.ts";
import { drawingNotes } from "../../src/base/templates/fieldMedia.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";
import { getPagesTranslated, type Translations } from "../../src/base/templates/translations.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { fillPattern } from "../forms/expandTemplate.ts";
import type { FileRef, Form } from "../forms/Form.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { isHiddenBy } from "../forms/RestrictedValues.ts";
import { Refusal } from "../http/Refusal.ts";
import { numberMarksOf } from "../session/numberMarks.ts";
import { restrictionFor } from "../templates/restrictionFor.ts";
import type { AccessRestriction, Template } from "../templates/Template.ts";

const CHOSEN_ITEM = /^(.+)\.\d+\._$/;

/**
 * A document as it leaves the server in a file. Unlike a device, a file needs nothing that its reader may not see:
 * what a restriction hides is left out of the pages, inside repeated parts too.
 */
export class ExportedForm {
  readonly template: Template;
  readonly #restriction: AccessRestriction | null;
  readonly #data: DataEntry[];
  /** By data key, as people read them: the text of a list's item, and several chosen items as one text. */
  readonly values: ReadonlyMap<string, unknown>;
  /** Where its reader expects the decimals of a number that is written as text. */
  readonly decimal: string;
  /** What fields show; the previews of videos are left out. */
  readonly files: readonly FileRef[];

  constructor(
    access: FormAccess,
    readonly form: Form,
  ) {
    const template = access.store.templates.get(form.content.templateId);
    if (!template) throw new Refusal(404, "The template of this document is missing.");
    const { data, files, tags } = access.shown(form);
    this.template = template;
    this.#data = data;
    this.#restriction = restrictionFor(template, access.caller, tags);
    this.decimal = numberMarksOf(access.caller.user).decimal;
    this.values = readable(new Map(data.map(({ k, v }) => [k, v])), template);
    this.files = files.filter(({ fileId, property }) => fileId && property !== "thumbSrc");
  }

  get title(): string {
    return this.form.content.title || this.template.name;
  }

  /** What its PDF is called, as the template's designer was told. */
  get fileName(): string {
    const { fileTpl, name } = this.template;
    const { title } = this.form.content;
    return (fileTpl && fillPattern(fileTpl, this.#data).trim()) || (title ? `${name}_${title}` : name);
  }

  /** Documents with the same one have the same pages. */
  get layout(): object {
    return this.#restriction ?? this.template;
  }

  pages(language?: string): PageComponent[] {
    const { pages = [], translations = {} } = this.template;
    const translated = getPagesTranslated(pages, translations as Translations, language);
    const restriction = this.#restriction;
    return restriction ? withoutHidden(translated, restriction, "") : translated;
  }
}

function withoutHidden(
  components: readonly PageComponent[],
  restriction: AccessRestriction,
  path: string,
): PageComponent[] {
  return components
    .filter((component) => !isHiddenBy(restriction, component, path))
    .map((component) => {
      const { key, shallow, items } = component;
      const children = childrenOf(component);
      if (!children.length) return component;
      const below = key && !shallow ? `${path}${key}.` : path;
      return { ...component, [items ? "items" : "columns"]: withoutHidden(children, restriction, below) };
    });
}

function readable(
  stored: ReadonlyMap<string, unknown>,
  { keyMap, pages = [] }: Template,
): Map<string, unknown> {
  const values = new Map<string, unknown>();
  const notes = drawingNotes(keyMap);
  const testResults = new Set(
    walkPages(pages, ({ xtype }, _path, _names, id) =>
      xtype === "chemicaltesttable" ? `${id}.samples._` : undefined,
    ),
  );
  const readableText = (key: string, value: unknown) => {
    const field = removeKeyIndices(key);
    if (notes.has(field)) return textOfNotes(value);
    if (value === NOT_DETECTED && testResults.has(field)) return "ND";
    return stored.get(`${key}-display`) || value;
  };
  for (const [key, value] of stored) {
    if (isEmpty(value) || /-(display|filter)$/.test(key)) continue;
    const shown = readableText(key, value);
    if (isEmpty(shown)) continue;
    const [, field] = CHOSEN_ITEM.exec(key) ?? [];
    const isChosenItem = field && keyMap.some((row) => row.key === `${removeKeyIndices(key)}-display`);
    if (isChosenItem) values.set(field, values.has(field) ? `${values.get(field)}, ${shown}` : shown);
    else values.set(key, shown);
  }
  return values;
}

/** A document stores the notes on a drawing as JSON. People read their texts, with the numbers of their pins. */
function textOfNotes(value: unknown): string {
  try {
    const notes: { title: unknown; value?: unknown }[] = JSON.parse(String(value));
    return notes
      .filter((note) => note.value)
      .map((note) => `${note.title}. ${note.value}`)
      .join("\n");
  } catch {
    return String(value);
  }
}
