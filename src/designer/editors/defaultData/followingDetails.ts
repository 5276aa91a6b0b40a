import { detailEnds, joinDetails } from "../../../base/templates/fieldValues";
import { withNested } from "../../../base/templates/translateItems";
import { removeKeyIndices } from "../../../base/text/strings";
import { isEmpty } from "../../../base/values/isEmpty";
import { Config } from "../../../core/settings/Config";
import type { DataEntry } from "../../../data/documents/DataEntry";
import { Lists } from "../../../data/lists/Lists";
import type { Template } from "../../../data/templates/Template";

type Values = Readonly<Record<string, unknown>>;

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
  const entered = new Map(after.map(({ k, v }) => [k, v]));
  const following = new Map<string, unknown>();

  for (const key of new Set([...old.keys(), ...present.keys()])) {
    const [was, is] = [old.get(key), present.get(key)];
    const isSame = is && (was?.v ?? null) === is.v;
    if (isSame) continue;
    const details = detailsOf(key, is?.v, template);
    for (const end of new Set([...(was?.details.keys() ?? []), ...Object.keys(details)])) {
      const wasEntered = (entered.get(key + end) ?? null) !== (was?.details.get(end) ?? null);
      if (!wasEntered) following.set(key + end, details[end] ?? null);
    }
  }
  return following;
}

/** What a document stores beside the value when its user chooses it, by the ends of the keys. */
function detailsOf(dataKey: string, value: unknown, { keyMap }: Template): Values {
  const schemaKey = removeKeyIndices(dataKey);
  const binding = keyMap.find(({ key }) => key === schemaKey)?.listReference;
  const list = binding?.type === "user" ? Lists.findBy("listId", binding.listId) : undefined;
  const content = list?.getTranslatedItems(Config.locale);
  const item = !isEmpty(value) && content && withNested(content.items).find(({ v }) => v === String(value));
  if (!item) return {};

  const text = list?.valueField || content.translated ? (item.ot ?? item.t) : null;
  const custom = Object.entries(item.cf).map(([name, each]) => [`-${name}`, each]);
  const details = [["-display", text], ["-filter", item.f], ...custom];
  const stored = new Set(keyMap.map(({ key }) => key));
  return Object.fromEntries(details.filter(([end]) => stored.has(`${schemaKey}${end}`)));
}
