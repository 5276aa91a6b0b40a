import { computed, observable } from "mobx";
import { detailEnds, type FieldValue, joinDetails, withDetails } from "../../base/templates/fieldValues";
import { groupBy } from "../../base/values/groupBy";
import type { Form } from "../../data/documents/Form";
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

/** A value or file that is there more than once: the user says which one holds. */
export interface Conflict {
  readonly id: string;
  /** The name of its field. */
  readonly label: string;
  readonly options: readonly ConflictOption[];
}

export type ConflictOption = { readonly text: string } | { readonly file: FileRef };

/** Lets the user choose one of the values that meet under one key, before a document is opened. */
export class ConflictResolutionController extends ViewController<ConflictResolutionInputs, boolean> {
  /** The place of the chosen option, by the conflict's id. Without one, all values of the key go. */
  readonly chosen = observable.map<string, number>();
  /** Where the page finds the files, by their names on the device. */
  readonly addresses = observable.map<string, string>();
  readonly #values: ReadonlyMap<string, readonly FieldValue[]>;
  readonly #files: ReadonlyMap<string, readonly FileRef[]>;

  constructor(inputs: ConflictResolutionInputs, parent?: AnyController) {
    super(inputs, parent);
    const { form, template, defaultSelectIncomingData } = inputs;
    this.#values = groupBy(joinDetails(form.data, detailEnds(template.keyMap)), ({ k }) => k);
    this.#files = groupBy(form.files, ({ key, property = "src" }) => `${key}|${property}`);
    if (defaultSelectIncomingData)
      for (const { id, options } of this.conflicts) this.chosen.set(id, options.length - 1);
    for (const files of this.#files.values())
      if (files.length > 1) for (const { storeId } of files) if (storeId) void this.#find(storeId);
  }

  @computed get conflicts(): readonly Conflict[] {
    const values = [...this.#values].map(([key, entries]) => ({
      id: `value ${key}`,
      label: this.#nameOf(key),
      options: entries.map(({ v, details }) => ({ text: String(details.get("-display") ?? v ?? "") })),
    }));
    const files = [...this.#files].map(([id, references]) => ({
      id: `file ${id}`,
      label: this.#nameOf(references[0].key),
      options: references.map((file) => ({ file })),
    }));
    return [...values, ...files].filter(({ options }) => options.length > 1);
  }

  choose(conflict: Conflict, option: number | undefined): void {
    if (option === undefined) this.chosen.delete(conflict.id);
    else this.chosen.set(conflict.id, option);
  }

  /** Keeps what was chosen, and every value and file that was there only once. */
  commit = async (): Promise<void> => {
    const { form } = this.inputs;
    const data = [...this.#values].flatMap(([key, entries]) => this.#kept(`value ${key}`, entries));
    const files = [...this.#files].flatMap(([id, references]) => this.#kept(`file ${id}`, references));
    const dropped = form.files.filter((file) => !files.includes(file));
    form.set({ data: withDetails(data), files });
    releaseFiles(dropped);
    await this.close(true);
  };

  #kept<T>(id: string, entries: readonly T[]): readonly T[] {
    if (entries.length === 1) return entries;
    const option = this.chosen.get(id);
    return option === undefined ? [] : [entries[option]];
  }

  #nameOf(key: string): string {
    return this.inputs.template.translateKeyToName(key, true);
  }

  /** A file that isn't on the device leaves its option empty. */
  async #find(storeId: string): Promise<void> {
    const address = await FileService.getURL(storeId, this.ended).catch(() => undefined);
    if (address) this.addresses.set(storeId, address);
  }
}
