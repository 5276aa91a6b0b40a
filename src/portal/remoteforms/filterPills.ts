/*
 * Turns the values of a search into pills, each with its text and the change that takes it away.
 * Field values come first, then dates, limit and lock, then the lists of ids, whose names are
 * looked up in their stores; the search term goes in front of them all. The search itself is never
 * altered: removals hold new, shorter arrays or the empty value.
 */
import { DATE_FORMAT, parseDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { plainNumber } from "../../base/numbers/numberFormat";
import { chosenLabels } from "../../base/templates/radioButtons";
import { withNested } from "../../base/templates/translateItems";
import type { FieldValueEntry } from "../../data/filters/FieldValueEntry";
import { FormGroups } from "../../data/formGroups/FormGroups";
import { Lists } from "../../data/lists/Lists";
import { Partners } from "../../data/partners/Partners";
import { Tags } from "../../data/tags/Tags";
import { distinctName, distinctTagName } from "../../data/templates/distinctName";
import { findTemplate } from "../../data/templates/findTemplate";
import { Templates } from "../../data/templates/Templates";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { SearchList, SearchValues } from "./SearchState";

/** One condition of the search. */
export interface FilterPill {
  /**
   * A single value uses its property's name, a list adds the id, and a field value adds its index
   * as well, since one field may be searched for twice.
   */
  key: string;
  text: string;
  /** The change of the search that removes the pill. */
  removal: Partial<SearchValues>;
}

/**
 * What it takes to show one list of ids as pills.
 */
interface Named {
  list: SearchList;
  word: string;
  /**
   * Decides the text of an id without a name: the bare id while the store is loading, "Unknown
   * Tag" or the like once it is loaded.
   */
  store: { isLoaded: boolean };
  nameOf(id: string): string | undefined;
  prefix?: string;
}

/** In the order of their pills. */
const lists: readonly Named[] = [
  { list: "searchTemplates", word: "Template", store: Templates, nameOf: templateName },
  { list: "searchTags", word: "Tag", store: Tags, nameOf: tagName },
  { list: "searchNTags", word: "Tag", store: Tags, nameOf: tagName, prefix: "Not: " },
  { list: "searchFormGroups", word: "Group", store: FormGroups, nameOf: (id) => FormGroups.find(id)?.name },
  {
    list: "searchOwners",
    word: "User",
    store: UserProfiles,
    // An unknown user gives undefined, which `userText` replaces by an empty object, so the
    // fallback text applies.
    nameOf: (id) => userText(UserProfiles.find(id)),
  },
  { list: "searchSync", word: "Partner", store: Partners, nameOf: (id) => Partners.find(id)?.shortName },
];

/** The search as pills. A term by itself needs none while the filter bars are hidden: its field shows it. */
export function filterPills(search: SearchValues, filterVisible: boolean): FilterPill[] {
  const { searchTerm, searchFieldValues, searchStart, searchEnd, searchLimit, searchLocked } = search;
  // Collected before the term, whose pill depends on whether there are others.
  const others = [
    ...searchFieldValues.map((entry, index) => ({
      key: `searchFieldValues|${entry.key}:${index}`,
      text: `${entry.name || entry.key}: ${choiceText(search.searchTemplates[0], entry) ?? fieldValueText(entry)}`,
      removal: { searchFieldValues: searchFieldValues.filter((other) => other !== entry) },
    })),
    ...pillIf(searchStart && `From: ${dayText(searchStart)}`, { searchStart: null }),
    ...pillIf(searchEnd && `To: ${dayText(searchEnd)}`, { searchEnd: null }),
    ...pillIf(searchLimit && `Limit: ${searchLimit}`, { searchLimit: null }),
    ...pillIf(searchLocked && "Locked", { searchLocked: false }),
    ...lists.flatMap(({ list, word, store, nameOf, prefix = "" }) =>
      search[list].map((id) => ({
        key: `${list}|${id}`,
        text: prefix + (nameOf(id) || (store.isLoaded ? `Unknown ${word}` : id)),
        removal: { [list]: search[list].filter((other) => other !== id) },
      })),
    ),
  ];
  // With hidden bars, the term "pump" alone gives no pill; together with the lock it gives "pump"
  // and "Locked".
  return [...pillIf((filterVisible || others.length) && searchTerm, { searchTerm: null }), ...others];
}

function templateName(id: string): string | undefined {
  const template = findTemplate(id);
  return template && distinctName(template);
}

function tagName(id: string): string | undefined {
  const tag = Tags.find(id);
  return tag && distinctTagName(tag);
}

/** The name with the address behind it, as plain text. */
export function userText({ name, email }: { name?: string; email?: string } = {}): string | undefined {
  return name ? `${name} <${email}>` : email;
}

/**
 * Returns an array so that an unset value vanishes when spread. The key is the first property of
 * `removal`, which therefore must name the value that the pill stands for.
 */
function pillIf(text: string | null | false | 0, removal: Partial<SearchValues>): FilterPill[] {
  return text ? [{ key: Object.keys(removal)[0], text, removal }] : [];
}

/**
 * A day that can't be parsed is shown as it stands.
 */
function dayText(day: string): string {
  const date = parseDate(day, "Y-m-d", "c");
  return date ? formatDate(date, DATE_FORMAT) : day;
}

/** What people read where they choose a value: the text of a list's item, or the label of a button. */
function choiceText(templateId: string, { key, value }: FieldValueEntry): string | undefined {
  // Only the first template of the search is consulted. The defaults let an unknown template, or
  // none, pass without a match.
  const { keyMap = [], pages = [] } = findTemplate(templateId) ?? {};
  const listId = keyMap.find((row) => row.key === key)?.listReference?.listId;
  const list = listId ? Lists.findBy("listId", listId) : undefined;
  // The comparison is strict and includes nested items. Without a matching item, the labels of the
  // template's buttons are tried.
  const item = list?.valueField && withNested(list.items).find(({ v }) => v === value);
  return item ? item.t : chosenLabels(pages)(key, value);
}

/**
 * The fallback when no label is found. A range from 3 to 7 reads "3 - 7", and one with only a
 * start reads "on or after 3".
 */
function fieldValueText({ type, value, from, to }: FieldValueEntry): string {
  const shown = (given: FieldValueEntry["value"]) => {
    // `Number(null)` is 0, so without the check of `given` a missing number would read as 0. Text
    // that isn't a number is shown unchanged.
    if (type === "number" && given && Number.isFinite(Number(given))) return plainNumber(Number(given));
    return type === "date" ? dayText(String(given ?? "")) : String(given ?? "");
  };
  if (from && to) return `${shown(from)} - ${shown(to)}`;
  if (from) return `on or after ${shown(from)}`;
  return to ? `on or before ${shown(to)}` : shown(value);
}
