/*
 * Works out what has to be stored beside a list value when default data change, and which value a
 * typed text stands for. followingDetails sets the entries before and after a change side by side
 * and asks detailsOf what the items of the old and the new value bring along; chosenIn finds such
 * an item by way of offerOf. valueOfChoice uses the same offers in the other direction, from text
 * to value. The template is read and not written here: the returned map is for the caller to
 * apply.
 */
import type { DataEntry } from "../../../base/entries/DataEntry";
import { Choices } from "../../../base/templates/Choices";
import { detailEnds, joinDetails } from "../../../base/templates/fieldValues";
import { findFirstPageComponent } from "../../../base/templates/findPageComponents";
import { dataKeysIn, itemsOfRows } from "../../../base/templates/itemsOfRows";
import type { ListBinding } from "../../../base/templates/KeyMapRow";
import {
  builtInOffer,
  itemDetails,
  itemValue,
  type Offer,
  type OfferedItem,
} from "../../../base/templates/listOffers";
import { offeredButtons } from "../../../base/templates/radioButtons";
import { withNested } from "../../../base/templates/translateItems";
import { removeKeyIndices } from "../../../base/text/strings";
import { firstWanted } from "../../../base/values/firstWanted";
import { isBlank } from "../../../base/values/isEmpty";
import { Config } from "../../../core/settings/Config";
import { DataViewLists } from "../../../data/dataViews/DataViewLists";
import { Lists } from "../../../data/lists/Lists";
import type { Template } from "../../../data/templates/Template";

type Settings = Readonly<Record<string, unknown>>;

/**
 * A list's value is stored with details: its text, filter value and custom fields. Returns those to be stored once
 * values have changed, by their keys; null for one that goes. Details that were entered with their value stay.
 */
export function followingDetails(
  before: readonly DataEntry[],
  after: readonly DataEntry[],
  template: Template,
): Map<string, unknown> {
  const endOf = detailEnds(template.keyMap);
  const valuesOf = (entries: readonly DataEntry[]) =>
    new Map(joinDetails(entries, endOf).map((value) => [value.k, value]));
  const [old, present] = [valuesOf(before), valuesOf(after)];
  const [stored, entered] = [before, after].map((entries) => new Map(entries.map(({ k, v }) => [k, v])));
  const following = new Map<string, unknown>();

  for (const key of new Set([...old.keys(), ...present.keys()])) {
    const [was, is] = [old.get(key), present.get(key)];
    // Missing and null count as the same, so a detail that goes from null to no entry at all was
    // not entered.
    const wasEntered = (end: string) => (entered.get(key + end) ?? null) !== (stored.get(key + end) ?? null);
    const own = [...(is?.details ?? [])].filter(([end]) => wasEntered(end));
    const isSame = is && (was?.v ?? null) === is.v;
    // A value that was removed is not skipped here, even if it was null, so that its details can
    // go with it.
    if (isSame && !own.length) continue;
    const former = detailsOf(key, was?.v, template, was?.details);
    // Only the details just entered help to choose the new item. With the old ones too, a change
    // from one value to another could be steered by a text that belonged to the former.
    const details = detailsOf(key, is?.v, template, own);
    // The ends come from three sources, as the new item may lack what the old one had: a filter
    // value that has no successor is set to null.
    for (const end of new Set([...(was?.details.keys() ?? []), ...former.keys(), ...details.keys()]))
      if (!wasEntered(end)) following.set(key + end, details.get(end) ?? null);
  }
  return following;
}

/** What a field stores for a text that names one of its choices, as when it is imported; nothing for any other text. */
export function valueOfChoice(dataKey: string, text: string, { keyMap, pages }: Template): unknown {
  const schemaKey = removeKeyIndices(dataKey);
  const field = keyMap.find(({ key }) => key === schemaKey);
  const component = findFirstPageComponent(pages, schemaKey);
  if (!field || !component) return undefined;
  const settings = { ...component, ...component.editor };
  // Radio buttons come before a list, and a field with neither gives undefined.
  const offer = offeredButtons(component) ?? (field.listReference && offerOf(field.listReference, settings));
  return offer && new Choices(field, settings, offer).entriesFor(text.trim())?.[0].v;
}

function detailsOf(...given: Parameters<typeof chosenIn>): ReadonlyMap<string, unknown> {
  const { item, offer, binding } = chosenIn(...given) ?? {};
  if (!item) return new Map();
  return itemDetails(item, {
    text: Boolean(offer?.storesTexts),
    customFields: Boolean(binding?.saveCustomFields),
  });
}

/** What the list of a field has for a value, if the field stores details at all. Of several items they tell which is meant. */
function chosenIn(
  dataKey: string,
  value: unknown,
  { keyMap, pages }: Template,
  details: Iterable<[end: string, value: unknown]> = [],
) {
  const schemaKey = removeKeyIndices(dataKey);
  const binding = keyMap.find(({ key }) => key === schemaKey)?.listReference;
  const hasDetails = keyMap.some(({ key }) => key === `${schemaKey}-display`);
  // Without an item detailsOf returns an empty map, and followingDetails then sets the former
  // details to null.
  if (!binding || !hasDetails || isBlank(value)) return undefined;
  const component = findFirstPageComponent(pages, schemaKey);
  const settings: Settings = { ...component, ...component?.editor };
  const offer = offerOf(binding, settings);
  // Compared as text, since the value may be the number 12 on one side and "12" on the other.
  const found = withNested(offer?.items ?? []).filter((item) => String(itemValue(item)) === String(value));
  // A wish asks for texts and custom fields whatever the field saves, so that an entered detail
  // can still tell two items with one value apart.
  const wishes = Array.from(details, ([end, detail]) => (item: OfferedItem) => {
    return itemDetails(item, { text: true, customFields: true }).get(end) === detail;
  });
  const isOffered = ({ f }: OfferedItem) => isBlank(settings.filterValue) || f === settings.filterValue;
  return { item: firstWanted(found, [...wishes, isOffered]), offer, binding };
}

function offerOf({ type, listId }: ListBinding, settings: Settings): Offer | undefined {
  if (type === "user") return Lists.findBy("listId", listId)?.getTranslatedItems(Config.locale);
  if (type === "default") return builtInOffer(listId);
  // Any other type is looked up among the data views, where a list without items makes no offer.
  const list = DataViewLists.find(listId);
  if (!list?.items) return undefined;
  const customFields = list.customFields.map(({ name }) => name);
  const keys = dataKeysIn((name) => settings[name]);
  return { items: itemsOfRows(list.items, keys, customFields), storesTexts: true };
}
