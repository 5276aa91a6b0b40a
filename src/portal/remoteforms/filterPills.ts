import { DATE_FORMAT, parseDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { plainNumber } from "../../base/numbers/numberFormat";
import type { FieldValueEntry } from "../../data/filters/FieldValueEntry";
import { FormGroups } from "../../data/formGroups/FormGroups";
import { Partners } from "../../data/partners/Partners";
import { Tags } from "../../data/tags/Tags";
import { distinctName, distinctTagName } from "../../data/templates/distinctName";
import { findTemplate } from "../../data/templates/findTemplate";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { SearchList, SearchValues } from "./SearchState";

/** One condition of the search. */
export interface FilterPill {
  key: string;
  text: string;
  /** The change of the search that removes the pill. */
  removal: Partial<SearchValues>;
}

/** In the order of their pills. An id that has no name any more stands for itself. */
const lists: readonly [list: SearchList, nameOf: (id: string) => string | undefined, prefix?: string][] = [
  ["searchTemplates", templateName],
  ["searchTags", tagName],
  ["searchNTags", tagName, "Not: "],
  ["searchFormGroups", (id) => FormGroups.find(id)?.name],
  ["searchOwners", (id) => userText(UserProfiles.find(id))],
  ["searchSync", (id) => Partners.find(id)?.shortName],
];

/** The search as pills. A term by itself needs none while the filter bars are hidden: its field shows it. */
export function filterPills(search: SearchValues, filterVisible: boolean): FilterPill[] {
  const { searchTerm, searchFieldValues, searchStart, searchEnd, searchLimit, searchLocked } = search;
  const others = [
    ...searchFieldValues.map((entry, index) => ({
      key: `searchFieldValues|${entry.key}:${index}`,
      text: `${entry.name || entry.key}: ${fieldValueText(entry)}`,
      removal: { searchFieldValues: searchFieldValues.filter((other) => other !== entry) },
    })),
    ...pillIf(searchStart && `From: ${dayText(searchStart)}`, { searchStart: null }),
    ...pillIf(searchEnd && `To: ${dayText(searchEnd)}`, { searchEnd: null }),
    ...pillIf(searchLimit && `Limit: ${searchLimit}`, { searchLimit: null }),
    ...pillIf(searchLocked && "Locked", { searchLocked: false }),
    ...lists.flatMap(([list, nameOf, prefix = ""]) =>
      search[list].map((id) => ({
        key: `${list}|${id}`,
        text: prefix + (nameOf(id) || id),
        removal: { [list]: search[list].filter((other) => other !== id) },
      })),
    ),
  ];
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

function pillIf(text: string | null | false | 0, removal: Partial<SearchValues>): FilterPill[] {
  return text ? [{ key: Object.keys(removal)[0], text, removal }] : [];
}

function dayText(day: string): string {
  const date = parseDate(day, "Y-m-d", "c");
  return date ? formatDate(date, DATE_FORMAT) : day;
}

function fieldValueText({ type, value, from, to }: FieldValueEntry): string {
  const shown = (given: FieldValueEntry["value"]) => {
    if (type === "number" && given && Number.isFinite(Number(given))) return plainNumber(Number(given));
    return type === "date" ? dayText(String(given ?? "")) : String(given ?? "");
  };
  if (from && to) return `${shown(from)} - ${shown(to)}`;
  if (from) return `on or after ${shown(from)}`;
  return to ? `on or before ${shown(to)}` : shown(value);
}
