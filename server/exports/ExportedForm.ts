import { applyTpl } from "../../src/base/calculation/applyTpl.ts";
import { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import type { Medium } from "../../src/base/calculation/rules.ts";
import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import { firstContents } from "../../src/base/entries/firstContents.ts";
import { pagesOf, templateFilesOf } from "../../src/base/templates/formerSettings.ts";
import { itemsByValue } from "../../src/base/templates/itemsByValue.ts";
import { isHiddenBy } from "../../src/base/templates/levelsShown.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";
import { Refusal } from "../base/Refusal.ts";
import { type NameItem, readableValues } from "../contents/readableValues.ts";
import { visibleIn } from "../forms/attachmentsOf.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import type { Attachment, Form } from "../records/Form.ts";
import type { FileRef } from "../records/FormContent.ts";
import type { AccessRestriction, Template } from "../records/Template.ts";
import { restrictionFor } from "../store/restrictionFor.ts";
import { PageReader } from "./PageReader.ts";

/**
 * A document as it leaves the server in a file: what its readers see on its pages. Unlike a device, a file needs nothing
 * that its reader may not see: what a restriction hides is left out of the pages, inside repeated parts too.
 */
export class ExportedForm {
  readonly template: Template;
  readonly #restriction: AccessRestriction | null;
  readonly #content: DocumentContent;
  readonly #files: readonly FileRef[];
  readonly #attachments: readonly Attachment[];
  readonly #lists: FormAccess["store"]["lists"];

  constructor(
    access: FormAccess,
    readonly form: Form,
  ) {
    const template = access.store.templates.get(form.content.templateId);
    if (!template) throw new Refusal(404, "The template of this document is missing.");
    // Rows are there, and counted, also where all that they hold is hidden.
    const { data, files, rowNames, tags } = firstContents(access.forDevice(form));
    this.template = template;
    this.#lists = access.store.lists;
    this.#restriction = restrictionFor(template, access.caller, tags);
    this.#attachments = visibleIn(form, access);
    this.#content = { data, files, rowNames, attachments: this.#attachments };
    this.#files = [...files, ...templateFilesOf(form.content, template)].filter((file) => file.fileId);
  }

  get title(): string {
    return this.form.content.title || this.template.name;
  }

  /** What its PDF is called, as the template's designer was told. */
  get fileName(): string {
    const { fileTpl, name } = this.template;
    const { title } = this.form.content;
    const own = fileTpl && applyTpl(new ClosedForm(this.#content, this.template), fileTpl);
    return (own || "").trim() || (title ? `${name}_${title}` : name);
  }

  /** Finds what is seen on the pages, on the screen or on paper. */
  read(medium: Medium): PageReader {
    const attachments = [...this.#attachments, ...(this.template.attachments as unknown as Attachment[])];
    return new PageReader(new ClosedForm(this.#content, this.template, medium), this.#files, attachments);
  }

  /** The pages that the reader may see, whatever the document holds. */
  pages(language?: string): PageComponent[] {
    const pages = pagesOf(this.form.content, this.template, language);
    const restriction = this.#restriction;
    return restriction ? withoutHidden(pages, restriction, "") : pages;
  }

  /** By data key, as people read them: the text of a list's item, and several chosen items as one text. */
  valuesIn(
    reader: PageReader,
    pages: readonly PageComponent[],
    language?: string,
  ): ReadonlyMap<string, unknown> {
    const entries = reader.entriesIn(reader.partsOf(pages));
    const stored = new Map(Array.from(entries, ({ k, v }) => [k, v]));
    return readableValues(this.template)(stored, this.#namesIn(language));
  }

  /** A document has its own names of items. Their list has the translations, and names for the template's own values. */
  #namesIn(language = ""): NameItem {
    const bindings = new Map(this.template.keyMap.map(({ key, listReference }) => [key, listReference]));
    return (key, name, value) => {
      const binding = bindings.get(key);
      if (binding?.type !== "user") return name;
      const list = this.#lists.get(binding.listId);
      if (!list || (!language && (name || !list.valueField))) return name;
      const found = itemsByValue(list).get(String(value));
      const item = name ? found?.find(({ t }) => t?.trim() === name) : found?.[0];
      return item ? item.tr?.[language] || item.t : name;
    };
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
