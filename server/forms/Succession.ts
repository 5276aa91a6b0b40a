import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { authorizedTags } from "../templates/authorizedTags.ts";
import { restrictingTags } from "../templates/restrictionFor.ts";
import type { Form, FormContent } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { Beside, FormWriter } from "./FormWriter.ts";
import { fieldsOfMarkers, markersOf } from "./locationOf.ts";
import { mix } from "./mix.ts";

/**
 * Puts a new document in the place of others. What is hidden in them is neither lost nor brought to light: it goes on
 * under the same keys and the same tags, and a document with which that can't be done stays.
 */
export class Succession {
  /** The tags that keep the successor restricted, each with the user who has set it. */
  readonly taggedBy: Form["taggedBy"];
  readonly #replaced: Form[] = [];
  /** The content that each hidden value is taken from, by data key. */
  readonly #origins = new Map<string, { content: FormContent; stored?: string }>();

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
  create(writer: FormWriter, content: FormContent, formId?: string, beside?: Beside): Form {
    let whole = content;
    const origins = Array.from(this.#origins.values(), (origin) => origin.content);
    for (const origin of new Set(origins))
      whole = mix(whole, origin, (key) => this.#origins.get(key)?.content === origin);
    return writer.create(whole, formId, this.taggedBy, beside);
  }

  removeForerunners(writer: FormWriter): void {
    for (const form of this.#replaced) writer.remove(form);
  }

  #take(form: Form): void {
    const { content } = form;
    const hidden = this.access.restrictionOf(form).hiddenKeysOf(content);
    const stored = storedByKey(content);
    const hasPlace = (key: string) => {
      const taken = this.#origins.get(key);
      return !taken || taken.stored === stored.get(key);
    };
    if (!hidden.every(hasPlace) || !this.#staysHidden(hidden, content)) return;
    for (const key of hidden) this.#origins.set(key, { content, stored: stored.get(key) });
    this.#replaced.push(form);
  }

  /**
   * A device that sends the successor again has no marks to find values in rows by. Under another template the caller may
   * have other tags to set and to remove.
   */
  #staysHidden(keys: string[], forerunner: FormContent): boolean {
    const { access, templateId } = this;
    const kept = Object.keys(this.taggedBy);
    const free = authorizedTags(access.store, access.caller, templateId).map(({ tagId }) => tagId);
    const states = forerunner.templateId === templateId ? [kept] : [[], [...kept, ...free]];
    return states.every((tags) => {
      const restriction = access.restrictionUnder(templateId, tags);
      return keys.every((key) => restriction.isHidden(key) && !isInRow(key));
    });
  }
}

/** The values, files and places of each key, as a text to be compared. */
function storedByKey(content: FormContent): ReadonlyMap<string, string> {
  const stored = [
    ...content.data.map(({ k, v }) => ({ key: k, value: [v] })),
    ...content.files.map(({ key, fileId }) => ({ key, value: { fileId } })),
    ...markersOf(content).flatMap((marker) =>
      fieldsOfMarkers([marker]).map((key) => ({ key, value: { marker } })),
    ),
  ];
  const groups = groupBy(stored, ({ key }) => key);
  return new Map([...groups].map(([key, group]) => [key, JSON.stringify(group)]));
}
