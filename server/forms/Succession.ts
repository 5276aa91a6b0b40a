import { authorizedTags } from "../templates/authorizedTags.ts";
import { restrictingTags } from "../templates/restrictionFor.ts";
import type { Form, FormContent } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { FormWriter } from "./FormWriter.ts";
import { mix } from "./RestrictedValues.ts";

/**
 * Puts a new document in the place of others. What is hidden in them is neither lost nor brought to light: it goes on
 * under the same keys and the same tags, and a document with which that can't be done stays.
 */
export class Succession {
  /** The tags that keep the successor restricted, each with the user who has set it. */
  readonly taggedBy: Form["taggedBy"];
  readonly #replaced: Form[] = [];
  /** The content that each hidden value is taken from, by data key. */
  readonly #origins = new Map<string, FormContent>();

  constructor(
    readonly access: FormAccess,
    readonly templateId: string,
    forerunners: Form[],
  ) {
    const template = access.store.templates.get(templateId);
    const restricting = template ? restrictingTags(template) : [];
    const removable = forerunners.filter((form) => access.may("delete", form) && !access.isLockedByTag(form));
    this.taggedBy = Object.fromEntries(
      removable.flatMap(({ content, taggedBy }) =>
        content.tags.filter((tagId) => restricting.includes(tagId)).map((tagId) => [tagId, taggedBy[tagId]]),
      ),
    );
    for (const form of removable) this.#take(form);
  }

  /** Stores a successor, with the values that its author couldn't see. */
  create(writer: FormWriter, content: FormContent, formId?: string): Form {
    let whole = content;
    for (const [key, origin] of this.#origins) whole = mix(whole, origin, (other) => other === key);
    return writer.create(whole, formId, this.taggedBy);
  }

  removeForerunners(writer: FormWriter): void {
    for (const form of this.#replaced) writer.remove(form);
  }

  #take(form: Form): void {
    const { content } = form;
    const hidden = this.access.restrictionOf(form).hiddenKeysOf(content);
    const hasPlace = (key: string) =>
      storedUnder(key, this.#origins.get(key) ?? content) === storedUnder(key, content);
    if (!hidden.every(hasPlace) || !this.#staysHidden(hidden, content)) return;
    for (const key of hidden) this.#origins.set(key, content);
    this.#replaced.push(form);
  }

  /** Under another template the caller may have other tags to set and to remove. */
  #staysHidden(keys: string[], forerunner: FormContent): boolean {
    const { access, templateId } = this;
    const kept = Object.keys(this.taggedBy);
    const free = authorizedTags(access.store, access.caller, templateId).map(({ tagId }) => tagId);
    const states = forerunner.templateId === templateId ? [kept] : [[], [...kept, ...free]];
    return states.every((tags) => {
      const restriction = access.restrictionUnder(templateId, tags);
      return keys.every((key) => restriction.isHidden(key));
    });
  }
}

/** The values and files of a key, as a text to be compared. */
function storedUnder(key: string, { data, files }: FormContent): string {
  return JSON.stringify([
    data.filter(({ k }) => k === key).map(({ v }) => v),
    files.filter((file) => file.key === key).map(({ fileId }) => fileId),
  ]);
}
