import { fieldOf } from "../templates/fieldOf";
import { childrenOf, type PageComponent } from "../templates/PageComponent";
import { componentsByKey } from "../templates/walkPages";
import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import type { Derived, DerivingForm } from "./Derived";
import type { Formula } from "./Formula";
import { keysThatTouch } from "./NameIndex";
import { RowSet } from "./RowSet";
import { isRepeated, keyInRow } from "./rowsOfKeys";
import { canHide, namesOf, type RuledField, settingsByRules } from "./rules";

/** A field, or a part of the form around it, that the template hides, or that rules hide and show. */
interface Place {
  /** Its key or item id after the keys around it, without row indices. */
  readonly name: string;
  readonly settings: Readonly<Record<string, unknown>>;
  readonly rules: readonly RuledField[];
}

/** Knows where a field is hidden. What only a user's rights hide isn't: all users have the same results. */
export class Hiding {
  constructor(
    readonly form: DerivingForm,
    readonly places: readonly Place[],
  ) {}

  get rules(): readonly RuledField[] {
    return this.places.flatMap(({ rules }) => rules);
  }

  /** Those of the field's data keys that are hidden. */
  among(dataKeys: readonly string[], rows: RowSet): string[] {
    return this.places.flatMap(({ name, settings, rules }) => {
      const keys = groupBy(dataKeys, (key) => keyInRow(key, name));
      const places = [...keys.keys()];
      const ruled = settingsByRules(rules, this.form.inputs, places, isRepeated(name) ? rows : RowSet.all());
      return places.flatMap((place) => {
        const { hidden, skip } = { ...settings, ...ruled.get(place) };
        return hidden || skip ? (keys.get(place) ?? []) : [];
      });
    });
  }
}

/**
 * Has results cleared while they are hidden, where the template wants that. One that decides about it itself, also by way
 * of others, stays: once gone, it would be shown again.
 */
export function clearWhenHidden(
  form: DerivingForm,
  formulas: readonly Formula[],
  all: readonly Derived[],
): void {
  const hidings = findHidings(form, new Set(formulas.map(({ target }) => target)));
  if (hidings.size === 0) return;

  const namesBehind = new Map<string, string[]>();
  for (const { target, names } of all) {
    const rules = hidings.get(target)?.rules ?? [];
    namesBehind.set(target, [...(namesBehind.get(target) ?? []), ...names, ...rules.flatMap(namesOf)]);
  }
  const rules = new Set([...hidings.values()].flatMap((hiding) => hiding.rules));
  const behind = new Map(Array.from(rules, (ruled) => [ruled, derivedBehind(ruled, namesBehind, form)]));
  for (const formula of formulas) {
    const hiding = hidings.get(formula.target);
    if (!hiding?.rules.some((ruled) => behind.get(ruled)?.has(formula.target))) formula.hiding = hiding;
  }
}

/** Those of a document's data keys that are hidden, and whose values are to be cleared then. */
export function hiddenToClear(form: DerivingForm, dataKeys: readonly string[]): string[] {
  const components = componentsByKey(form.template.pages);
  const keys = groupBy(dataKeys, (key) => fieldOf(removeKeyIndices(key), components, ["-", "."]));
  const hidings = findHidings(form, keys);
  return [...hidings].flatMap(([field, hiding]) => hiding.among(keys.get(field) ?? [], RowSet.all()));
}

/** The results and totals that a rule follows from, also by way of others. */
function derivedBehind(
  ruled: RuledField,
  namesBehind: ReadonlyMap<string, readonly string[]>,
  { repeaters }: DerivingForm,
): Set<string> {
  const found = new Set<string>();
  const names = new Set(namesOf(ruled).map(removeKeyIndices));
  // The loop comes to what it adds, too.
  for (const name of names) {
    const source = repeaters.sourceOf(name);
    if (source) names.add(source);
    for (const target of keysThatTouch(name)) {
      const next = namesBehind.get(target);
      if (next) found.add(target);
      for (const each of next ?? []) names.add(removeKeyIndices(each));
    }
  }
  return found;
}

/** What lies around a component on its way up to the page. */
interface Around {
  readonly places: readonly Place[];
  /** Its data are to be cleared with those of a part around it. */
  readonly isCleared: boolean;
  /** It is a column: rules for that hide rows. */
  readonly isInTable: boolean;
}

/** For each of the fields that can be hidden, and are to be cleared then, what decides about it. */
function findHidings(
  form: DerivingForm,
  fields: Pick<ReadonlySet<string>, "has" | "size">,
): Map<string, Hiding> {
  const found = new Map<string, Hiding>();
  const rulesFor = groupBy(
    form.rules.filter(({ rule }) => canHide(rule)),
    ({ field }) => field,
  );
  const look = (component: PageComponent, path: string, around: Around) => {
    const { key, itemId, shallow, hidden, skip } = component;
    const name = path + (key || itemId || "");
    const rules = (!around.isInTable && rulesFor.get(name)) || [];
    const isPlace = hidden || skip || rules.length > 0;
    const places = isPlace ? [...around.places, { name, settings: { hidden, skip }, rules }] : around.places;
    const isCleared = around.isCleared || Boolean(key && component.clearHiddenData);
    if (key && isCleared && places.length > 0 && fields.has(name)) found.set(name, new Hiding(form, places));

    const below = key && !shallow ? `${path}${key}.` : path;
    const isInTable = !component.items;
    const rowRules = below !== path && !isInTable && rulesFor.get(below);
    const rows = rowRules ? [{ name: below, settings: {}, rules: rowRules }] : [];
    for (const child of childrenOf(component))
      look(child, below, { places: [...places, ...rows], isCleared, isInTable });
  };
  if (fields.size > 0)
    for (const page of form.template.pages ?? [])
      look(page, "", { places: [], isCleared: false, isInTable: false });
  return found;
}
