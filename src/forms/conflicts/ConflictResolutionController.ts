import { computed, observable } from "mobx";
import { withConvertedChoices } from "../../base/calculation/convertedChoices";
import { buttonKeys, chosenButtons } from "../../base/calculation/radioChoices";
import { shownText } from "../../base/numbers/numberFormat";
import { drawingNotes, joinMedia, type Media, splitNotes, withMedia } from "../../base/templates/fieldMedia";
import { fieldTexts } from "../../base/templates/fieldTexts";
import {
  detailEnds,
  type FieldValue,
  joinDetails,
  withDetails,
  withEachChoiceOnce,
} from "../../base/templates/fieldValues";
import { readNotes } from "../../base/templates/noteList";
import { storedTexts } from "../../base/templates/storedTexts";
import { removeKeyIndices } from "../../base/text/strings";
import { tryParseJson } from "../../base/text/tryParseJson";
import { groupBy } from "../../base/values/groupBy";
import type { Form } from "../../data/documents/Form";
import { closedIn } from "../../data/documents/hiddenIn";
import type { FileRef } from "../../data/files/FileRef";
import { FileService } from "../../data/files/FileService";
import { releaseFiles } from "../../data/files/releaseFiles";
import type { Template } from "../../data/templates/Template";
import { type AnyController, ViewController } from "../../ui/screens";

export interface ConflictResolutionInputs {
  form: Form;
  template: Template;
  /** The values that came last are chosen at first. */
  defaultSelectIncomingData?: boolean;
}

/** A field that has several contents: the user says which one holds. */
export interface Conflict {
  readonly id: string;
  /** The name of its field. */
  readonly label: string;
  readonly options: readonly ConflictOption[];
}

export interface ConflictOption {
  readonly text: string;
  /** None for a plain value. */
  readonly files: readonly FileRef[];
}

/** Lets the user choose one of the contents that meet in one field, before a document is opened. */
export class ConflictResolutionController extends ViewController<ConflictResolutionInputs, boolean> {
  /** The place of the chosen option, by the conflict's id. Without one, the field keeps what it had first. */
  readonly chosen = observable.map<string, number>();
  /** Where the page finds the files, by their names on the device. */
  readonly addresses = observable.map<string, string>();
  readonly #textOf = textsIn(this.inputs.template);
  readonly #values: ReadonlyMap<string, readonly FieldValue[]>;
  readonly #media: ReadonlyMap<string, readonly Media<FileRef>[]>;
  readonly #isClosed: (key: string) => boolean;

  constructor(inputs: ConflictResolutionInputs, parent?: AnyController) {
    super(inputs, parent);
    const { form, template, defaultSelectIncomingData } = inputs;
    this.#isClosed = closedIn(form, template);
    const noteKeys = drawingNotes(template.keyMap);
    const data = withConvertedChoices(template.keyMap)(form.data);
    const { plain, notes } = splitNotes(data, (key) => noteKeys.has(removeKeyIndices(key)));
    this.#values = groupBy(joinDetails(plain, detailEnds(template.keyMap)), ({ k }) => k);
    this.#media = groupBy(joinMedia(form.files, notes), ({ key }) => key);
    if (defaultSelectIncomingData)
      for (const { id, options } of this.conflicts) this.chosen.set(id, options.length - 1);
    for (const { options } of this.conflicts)
      for (const { storeId } of options.flatMap(({ files }) => files)) if (storeId) void this.#find(storeId);
    if (!this.conflicts.length) void this.commit();
  }

  /** What the user may not change is for others to choose. */
  @computed get conflicts(): readonly Conflict[] {
    const { template } = this.inputs;
    const isOpen = ([key, contents]: readonly [string, readonly unknown[]]) =>
      contents.length > 1 && !this.#isClosed(key);
    const values = [...this.#values].filter(isOpen).map(([key, entries]) => ({
      id: `value ${key}`,
      label: template.nameOfField(key),
      options: entries.map((entry) => ({ text: this.#textOf(entry), files: [] })),
    }));
    const media = [...this.#media].filter(isOpen).map(([key, contents]) => ({
      id: `media ${key}`,
      label: template.nameOfField(key),
      options: contents.map(({ files, notes }) => ({ text: textOfNotes(notes), files: picturesIn(files) })),
    }));
    return [...values, ...media];
  }

  choose(conflict: Conflict, option: number | undefined): void {
    if (option === undefined) this.chosen.delete(conflict.id);
    else this.chosen.set(conflict.id, option);
  }

  /** Keeps what was chosen, and everything that was there only once. */
  commit = async (): Promise<void> => {
    const { form, template } = this.inputs;
    const values = [...this.#values].flatMap(([key, entries]) => this.#kept("value", key, entries));
    const media = [...this.#media].flatMap(([key, contents]) => this.#kept("media", key, contents));
    const { files, notes } = withMedia(media);
    const kept = new Set(files.map(({ storeId }) => storeId));
    const dropped = form.files.filter(({ storeId }) => !kept.has(storeId));
    const data = withDetails(withEachChoiceOnce(values, detailEnds(template.keyMap)));
    form.set({ data: [...data, ...notes], files, resultsAsOf: "" });
    this.#chooseButtons();
    form.saveOnEdit();
    releaseFiles(dropped);
    await this.close(true);
  };

  #kept<T>(kind: "value" | "media", key: string, entries: readonly T[]): readonly T[] {
    if (entries.length === 1 || this.#isClosed(key)) return entries;
    return [entries[this.chosen.get(`${kind} ${key}`) ?? 0]];
  }

  /** The buttons of a radio group follow what was chosen for it: each document has brought its own. */
  #chooseButtons(): void {
    const { form, template } = this.inputs;
    const groups = [...this.#values].filter(([, entries]) => entries.length > 1);
    const buttons = new Set(groups.flatMap(([key]) => buttonKeys(key, template.pages)));
    for (const key of buttons) form.removeRecord(key);
    for (const { k, v } of chosenButtons(form, template.pages)) if (buttons.has(k)) form.setValue(k, v);
  }

  /** A file that isn't on the device leaves its option empty. */
  async #find(storeId: string): Promise<void> {
    const address = await FileService.getURL(storeId, this.ended).catch(() => undefined);
    if (address) this.addresses.set(storeId, address);
  }
}

/** Reads values as the form and its history show them. */
function textsIn({ pages, keyMap }: Template): (value: FieldValue) => string {
  const [shown, stored] = [fieldTexts(pages), storedTexts({ pages, keyMap })];
  return ({ k, v, details }) => {
    const key = removeKeyIndices(k);
    return shownText(shown(k, details.get("-display") ?? stored(key, v)));
  };
}

/** A video is shown by its thumbnail. */
function picturesIn(files: readonly FileRef[]): readonly FileRef[] {
  const thumbnails = files.filter(({ property }) => property === "thumbSrc");
  return thumbnails.length ? thumbnails : files;
}

/** The notes on a picture as its user reads them, one in each line. */
function textOfNotes(notes: unknown): string {
  const list = typeof notes === "string" ? readNotes(tryParseJson(notes)) : [];
  return list.map(({ title, value }) => `${title}: ${value}`).join("\n");
}
