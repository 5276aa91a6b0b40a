import { action, computed, observableRef } from "mobx";
import { addDays, readDate, startOfDay } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { clockTime } from "../../base/dates/timeZone";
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
const DAY_FORMAT = "Y-m-d";

const noSearch = {
  /** The saved filter that is selected. */
  searchQueryId: null as string | null,
  searchTerm: null as string | null,
  searchFieldValues: [] as readonly FieldValueEntry[],
  /**
   * The first and the last day that count, as "2026-03-01": a day stays the same wherever its user goes. As they were typed:
   * whoever moves both may have the later one first.
   */
  searchStart: null as string | null,
  searchEnd: null as string | null,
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

  /** Takes the search from what the device saved, which may lack members, and holds others. Days were once dates. */
  restore(saved: Partial<SearchValues>): void {
    const names = Object.keys(noSearch) as (keyof SearchValues)[];
    this.set({
      ...Object.fromEntries(names.map((name) => [name, saved[name] ?? noSearch[name]])),
      searchStart: dayFrom(saved.searchStart),
      searchEnd: dayFrom(saved.searchEnd),
    });
  }

  applyFilter(filter: FormQuery): void {
    this.set({
      searchQueryId: filter.queryId ?? null,
      searchTerm: filter.search || null,
      searchFieldValues: buildSearchFieldValues(filter.template[0], filter.fieldValues),
      searchStart: dayFrom(filter.start, filter.timeZone),
      searchEnd: dayFrom(filter.end, filter.timeZone, -1),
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

/**
 * The day that begins at a moment in a time zone, or one some days later. Where the zone wasn't noted, it is the day whose
 * midnight here is nearest.
 */
function dayFrom(midnight: unknown, timeZone = "", daysLater = 0): string | null {
  const moment = readDate(midnight);
  if (!moment) return null;
  const there = timeZone ? clockTime(moment, timeZone) : new Date(+moment + HALF_DAY);
  return formatDate(addDays(there, daysLater), DAY_FORMAT);
}

/** Queries are compared as texts: their members always stand in this order. */
function queryOf(search: SearchValues): DocumentQuery {
  const { searchQueryId } = search;
  const [first, last] = inOrder(search.searchStart, search.searchEnd).map(readDate);
  return {
    queryId: isMongoObjectId(searchQueryId) ? searchQueryId : null,
    search: search.searchTerm?.trim() ?? "",
    fieldValues: search.searchFieldValues.map(fieldValueText),
    start: first?.toISOString() ?? null,
    end: last ? startOfDay(addDays(last, 1)).toISOString() : null,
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

function inOrder(start: string | null, end: string | null): (string | null)[] {
  return start && end && start > end ? [end, start] : [start, end];
}

function conditionsOf(search: SearchValues): string {
  return JSON.stringify({ ...queryOf(search), queryId: null });
}

function fieldValueText({ key, value, from, to }: FieldValueEntry): string {
  return from || to ? `${key}:${from ?? ""}--${to ?? ""}` : `${key}:${value ?? ""}`;
}

/** The entries behind a saved filter's texts. One whose field this device doesn't know narrows the search all the same. */
function buildSearchFieldValues(templateId: string | undefined, texts: readonly string[]): FieldValueEntry[] {
  const fields = findTemplate(templateId)?.keyMap ?? [];
  return texts.flatMap((text) => {
    const [key, ...others] = text.split(":");
    const value = others.join(":");
    const field = fields.find((row) => row.key === key);
    if (!field) return { key, type: "string", value };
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
