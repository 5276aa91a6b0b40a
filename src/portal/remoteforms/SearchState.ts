import { action, computed, observableRef } from "mobx";
import { addDays, readDate, startOfDay } from "../../base/dates/dates";
import { isMongoObjectId } from "../../base/values/ids";
import type { DocumentQuery } from "../../data/filters/DocumentQuery";
import type { FieldValueEntry } from "../../data/filters/FieldValueEntry";
import type { FormQuery } from "../../data/filters/FormQuery";
import { findTemplate } from "../../data/templates/findTemplate";

type Ids = readonly string[];

/** The lists of ids that a search holds. */
export type SearchList =
  "searchTemplates" | "searchOwners" | "searchSync" | "searchTags" | "searchNTags" | "searchFormGroups";

export type SearchValues = typeof noSearch;

/** In milliseconds. */
const HALF_DAY = 12 * 3_600_000;

const noSearch = {
  /** The saved filter that is selected. */
  searchQueryId: null as string | null,
  searchTerm: null as string | null,
  searchFieldValues: [] as readonly FieldValueEntry[],
  /** The first and the last day that count, as they were typed: whoever moves both may have the later one first. */
  searchStart: null as Date | null,
  searchEnd: null as Date | null,
  searchLimit: null as number | null,
  searchLocked: false,
  searchTemplates: [] as Ids,
  searchOwners: [] as Ids,
  searchSync: [] as Ids,
  searchTags: [] as Ids,
  searchNTags: [] as Ids,
  searchFormGroups: [] as Ids,
};

/** Which documents the user is looking for. It keeps its own rules, whichever control or pill changes it. */
export class SearchState {
  @observableRef accessor values: Readonly<SearchValues> = noSearch;

  /** Dates, the limit and "Locked" don't count. */
  @computed get hasAdvancedFilters(): boolean {
    return Object.values(this.values).some((value) => Array.isArray(value) && value.length > 0);
  }

  @computed get hasAnyFilter(): boolean {
    return Boolean(this.values.searchTerm) || this.hasAdvancedFilters;
  }

  /** Everything that narrows the search, as a text: it differs exactly when the search does. */
  @computed get conditions(): string {
    return conditionsOf(this.values);
  }

  get isEmpty(): boolean {
    return this.conditions === conditionsOf(noSearch);
  }

  @action
  set(changes: Partial<SearchValues>): void {
    const next = { ...this.values, ...changes };
    const { searchTags, searchNTags, searchTemplates } = next;
    if (changes.searchTags) next.searchNTags = without(searchNTags, searchTags);
    else if (changes.searchNTags) next.searchTags = without(searchTags, searchNTags);
    if (searchTemplates.length !== 1) next.searchFieldValues = [];
    // A search that was changed by hand is no longer that of a saved filter.
    if (!("searchQueryId" in changes) && conditionsOf(next) !== this.conditions) next.searchQueryId = null;
    this.values = next;
  }

  clear(): void {
    this.set(noSearch);
  }

  /** Takes the search from what the device saved, which may lack members, and holds others. */
  restore(saved: Partial<SearchValues>): void {
    const names = Object.keys(noSearch) as (keyof SearchValues)[];
    this.set(Object.fromEntries(names.map((name) => [name, saved[name] ?? noSearch[name]])));
  }

  applyFilter(filter: FormQuery): void {
    const [start, end] = [filter.start, filter.end].map(readDay);
    this.set({
      searchQueryId: filter.queryId ?? null,
      searchTerm: filter.search || null,
      searchFieldValues: buildSearchFieldValues(filter.template[0], filter.fieldValues),
      searchStart: start ?? null,
      searchEnd: end ? addDays(end, -1) : null,
      searchLimit: filter.limit || null,
      searchLocked: filter.locked ?? false,
      searchTemplates: filter.template,
      searchOwners: filter.owner,
      searchSync: filter.sync,
      searchTags: filter.tag,
      searchNTags: filter.ntag,
      searchFormGroups: filter.formgroup,
    });
  }

  getFormQuery(): DocumentQuery {
    return queryOf(this.values);
  }
}

/** A day is saved as its midnight, maybe in another time zone: the nearest one here is that of the same day. */
function readDay(moment: unknown): Date | undefined {
  const midnight = readDate(moment);
  return midnight && startOfDay(new Date(+midnight + HALF_DAY));
}

/** Queries are compared as texts: their members always stand in this order. */
function queryOf(search: SearchValues): DocumentQuery {
  const { searchQueryId } = search;
  const [first, last] = inOrder(search.searchStart, search.searchEnd);
  return {
    queryId: isMongoObjectId(searchQueryId) ? searchQueryId : null,
    search: search.searchTerm?.trim() ?? "",
    fieldValues: search.searchFieldValues.map(fieldValueText),
    start: first && startOfDay(first).toISOString(),
    end: last && startOfDay(addDays(last, 1)).toISOString(),
    limit: search.searchLimit,
    locked: search.searchLocked,
    template: [...search.searchTemplates],
    owner: [...search.searchOwners],
    sync: [...search.searchSync],
    tag: [...search.searchTags],
    ntag: [...search.searchNTags],
    formgroup: [...search.searchFormGroups],
  };
}

function inOrder(start: Date | null, end: Date | null): (Date | null)[] {
  return start && end && start > end ? [end, start] : [start, end];
}

function conditionsOf(search: SearchValues): string {
  return JSON.stringify({ ...queryOf(search), queryId: null });
}

function fieldValueText({ key, value, from, to }: FieldValueEntry): string {
  return from || to ? `${key}:${from ?? ""}--${to ?? ""}` : `${key}:${value ?? ""}`;
}

/** The entries behind a saved filter's texts. Those whose field is gone from the template are dropped. */
function buildSearchFieldValues(templateId: string | undefined, texts: readonly string[]): FieldValueEntry[] {
  const fields = findTemplate(templateId)?.keyMap ?? [];
  return texts.flatMap((text) => {
    const [key, ...others] = text.split(":");
    const field = fields.find((row) => row.key === key);
    if (!field) return [];
    const value = others.join(":");
    const [from, to, ...more] = value.split("--");
    const isRange = ["date", "time"].includes(field.type) && to !== undefined && !more.length;
    return {
      name: field.label || field.name,
      key,
      type: field.type,
      ...(isRange ? { from, to } : { value }),
    };
  });
}

function without(ids: Ids, unwanted: Ids): Ids {
  return ids.some((id) => unwanted.includes(id)) ? ids.filter((id) => !unwanted.includes(id)) : ids;
}
