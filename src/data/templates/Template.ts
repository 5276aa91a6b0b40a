import { flag, map, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { fieldName } from "../../base/templates/fieldName";
import { findFirstPageComponent, findPageComponents } from "../../base/templates/findPageComponents";
import { formerFiles } from "../../base/templates/formerSettings";
import {
  generateDataSchema,
  getDataFieldProperties,
  getDataTypeByConfig,
  type SchemaContext,
} from "../../base/templates/generateDataSchema";
import { getFaIconUnicode } from "../../base/templates/getFaIconUnicode";
import type {
  CustomField,
  DataFieldProperties,
  KeyMapRow,
  ListBinding,
} from "../../base/templates/KeyMapRow";
import { keyAfter } from "../../base/templates/keyAfter";
import type { KnownId } from "../../base/templates/movedKeys";
import type { PageComponent } from "../../base/templates/PageComponent";
import { customFieldsIn, rebuildDataSchema } from "../../base/templates/rebuildDataSchema";
import { resetDataKeys } from "../../base/templates/resetDataKeys";
import {
  getCalculationVariables,
  isValidFormulaVariable,
  type KeyField,
  translateFormula,
  translateKey,
} from "../../base/templates/translateKeys";
import { getTranslations, type Translations } from "../../base/templates/translations";
import { walkPages } from "../../base/templates/walkPages";
import { Account } from "../../core/session/Account";
import type { DataViewList } from "../dataViews/DataViewList";
import { DataViewLists } from "../dataViews/DataViewLists";
import type { FileRef } from "../files/FileRef";
import { heldFor } from "../heldFor";
import type { List } from "../lists/List";
import { Lists } from "../lists/Lists";
import { AbstractTemplate } from "./AbstractTemplate";

type Formula = string | null | undefined;

/** A template on this device. */
export class Template extends record(
  {
    /** The device's own id: a template has it before the server knows it. */
    id: text(() => crypto.randomUUID()),
    heldFor,
    /** Made here; the server doesn't have it yet. */
    phantom: flag(false),
    /** Changed here since it was last sent. Synchronisation leaves it alone. */
    dirty: flag(false),
    /** Names an upload that hasn't been answered yet: the server may have carried it out. */
    uploadId: text(),
    /** What its group was before the user gave it another one here. */
    formerGroup: text(),
    /** The user who is designing it. */
    lockedBy: text(),
    /** The user's company when it came here, or was made: partners get to see less of a template. */
    companyId: text(() => Account.getUser()?.tenantId ?? ""),
    /** While it is designed: what components are known by that have no key of their own at the moment, by the kind of id. */
    lastIds: map<KnownId[]>(),
  },
  { id: "id" },
  AbstractTemplate,
) {
  static getDataTypeByConfig = getDataTypeByConfig;

  /** Documents that were made from this template's can follow later changes of these. */
  get hasFollowers(): boolean {
    return [this.mergeSettings, ...this.mergeTemplates].some(
      ({ action, updateAllKeys, map = [] }) => action && (updateAllKeys || map.some(({ update }) => update)),
    );
  }

  /** With those that documents of before still show: they come to the device under the names that they have on the server. */
  get allFiles(): FileRef[] {
    const former = formerFiles<FileRef>(this);
    return [...this.files, ...former.map((file) => ({ storeId: file.fileId, ...file }))];
  }

  /** The next automatic data key, which is then taken. */
  getNextAutoKey(): string {
    const key = this.nextKey || "a";
    this.set({ nextKey: keyAfter(key) });
    return key;
  }

  /** Gives every component that has a data key a new one. */
  resetDataKeys(): void {
    this.set({ ...resetDataKeys(this.pages), dirty: true });
  }

  /** Calls the function with each component and the paths of keys and names above it; returns what it returned. */
  cascadeBy<T>(
    visit: (component: PageComponent, keyPath: string, namePath: string | null) => T,
  ): NonNullable<T>[] {
    return walkPages(this.pages, visit);
  }

  /** Derives the data schema from the pages, and drops repeaters that lost their keys, unless these are awaited. */
  updateProperties(awaited: readonly string[] = []): void {
    this.set(rebuildDataSchema(this, (itemId) => this.#customFieldsOf(itemId), awaited));
  }

  generateDataSchema(component: PageComponent, keyPrefix = "", namePrefix: string | null = ""): KeyMapRow[] {
    return generateDataSchema(component, this.#schemaContext, keyPrefix, namePrefix);
  }

  getDataFieldProperties(component: PageComponent): DataFieldProperties {
    return getDataFieldProperties(component);
  }

  translateKey(key: string, from: KeyField, to: KeyField, keepIndices = false): string {
    return translateKey(this.keyMap, key, from, to, keepIndices);
  }

  translateKeyToName(key: string, keepIndices = false): string {
    return this.translateKey(key, "key", "name", keepIndices);
  }

  /** For people, with the number of its row. */
  nameOfField(key: string): string {
    return fieldName(this, key);
  }

  translateFormulaKeyToName<F extends Formula>(formula: F): F | string {
    return translateFormula(this.keyMap, formula, "name", this.getCalculationVariables());
  }

  translateFormulaNameToKey<F extends Formula>(formula: F): F | string {
    return translateFormula(this.keyMap, formula, "key", this.getCalculationVariables());
  }

  isValidFormulaVariable(variable: string): boolean {
    return isValidFormulaVariable(this.keyMap, this.calculations, variable);
  }

  getCalculationVariables(): readonly string[] {
    return getCalculationVariables(this.calculations);
  }

  /** The translations, completed with all texts that lack one. */
  getTranslations(): Translations {
    return getTranslations(this.pages, this.translations);
  }

  findFirstPageComponent(
    path: string,
    components: readonly PageComponent[] = this.pages,
  ): PageComponent | undefined {
    return findFirstPageComponent(components, path);
  }

  findPageComponents(
    components: PageComponent | readonly PageComponent[],
    paths: string | readonly string[],
    filter?: NonNullable<Parameters<typeof findPageComponents>[2]>["filter"],
  ): ReturnType<typeof findPageComponents> {
    return findPageComponents(components, paths, { filter, context: this.#schemaContext });
  }

  findListReference(itemId: string | undefined): ListBinding | undefined {
    return this.lists.find(({ key }) => key === itemId);
  }

  /** The list that a component offers; none for built-in ones. */
  getListByComponentItemId(itemId: string | undefined): List | DataViewList | undefined {
    const reference = this.findListReference(itemId);
    if (reference?.type === "dataview") return DataViewLists.find(reference.listId);
    return reference?.type === "user" ? Lists.findBy("listId", reference.listId) : undefined;
  }

  /** The code point of the group's glyph, if it has one. */
  getFaIconUnicode(): string | undefined {
    return getFaIconUnicode(this.group);
  }

  get #schemaContext(): SchemaContext {
    return {
      rowOf: (key) => this.keyMap.find((row) => row.key === key),
      listsOf: (itemId) => this.lists.filter(({ key }) => key === itemId),
      customFieldsOf: (itemId) => this.#customFieldsOf(itemId),
    };
  }

  /** A list that isn't on this device keeps the fields that it had. */
  #customFieldsOf(itemId: string | undefined): readonly CustomField[] {
    const list = this.getListByComponentItemId(itemId);
    if (list) return list.customFields as CustomField[];
    const type = this.findListReference(itemId)?.type;
    return type === "user" || type === "dataview" ? customFieldsIn(this.keyMap, itemId) : [];
  }
}
