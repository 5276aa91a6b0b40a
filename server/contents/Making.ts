import { totalsOf } from "../../src/base/calculation/Total.ts";
import { levelsAround, levelsInto, spacedKey } from "../../src/base/entries/closedRows.ts";
import { rowsAround } from "../../src/base/entries/dataKeys.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { fieldOf } from "../../src/base/templates/fieldOf.ts";
import { type DetailEnds, detailEnds, ownerOf } from "../../src/base/templates/fieldValues.ts";
import { findFirstPageComponent } from "../../src/base/templates/findPageComponents.ts";
import { keysFilledIn } from "../../src/base/templates/valueFilledIn.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import type { MergeRelation, MergeRule, Template } from "../records/Template.ts";
import { RowSchema } from "./DocumentRows.ts";

/** How the keys of several choices in one field end, without row indices. */
const CHOICES = "._";
const ROW_INDICES = /\.\d+\./g;
/** Types of fields whose values can't stand beside others in one text. */
const UNJOINED: ReadonlySet<string> = new Set(["number", "date", "time", "boolean"]);
/** Users choose the keys that they send. */
const MOST_ROUTES = 10_000;

/** Gives for a source's data key the one in the target, or nothing when the value isn't taken over. */
export type KeyMapper = (key: string) => string | undefined;

/** What a relation takes where. */
export type FieldMap = Pick<MergeRelation, "map" | "mapAllKeys">;

/** Where the values of one field go to. */
interface Route {
  /** Path of the row that they have to lie in. */
  row: string;
  /** The field's key in that row. */
  own: string;
  wanted?: string;
}

interface Place {
  /** Path of the row that the new document is made from, such as "items.3."; none for the whole document. */
  pluck?: string;
  /** Whether the new document takes the place of its sources. One that stands beside them has its own number, day and user. */
  takesPlace?: boolean;
}

/** How documents of one template go into a new one of another, or of the same. */
export class Making {
  readonly mapKey: KeyMapper;
  /** By the keys of the new document. One for an item's text is one for the item. */
  readonly rules: readonly MergeRule[];
  /** What the new document's template says of details, and of rows. */
  readonly endOf: DetailEnds;
  readonly schema: RowSchema;
  readonly pluck?: string;
  readonly takesPlace: boolean;

  constructor(
    readonly origin: Template,
    readonly target: Template,
    relation: MergeRelation,
    place: Place = {},
  ) {
    this.pluck = place.pluck;
    this.takesPlace = place.takesPlace === true;
    this.mapKey = keyMapper(relation, target, place);
    this.endOf = detailEnds(target.keyMap);
    this.schema = new RowSchema(target);
    const patternFor = (key: string) => removeKeyIndices(this.mapKey(key) ?? key);
    const rules = relation.rules.map((rule) => ({
      ...rule,
      operationKey: rule.operationKey && ownerOf(patternFor(rule.operationKey), this.endOf),
      primaryKeys: rule.primaryKeys?.map(patternFor),
    }));
    this.rules = rules.filter(
      ({ operation, operationKey = "" }) =>
        operation !== Const.MERGE_RULES_JOIN || holdsText(target, operationKey),
    );
  }

  /** A write-conflict rule without a key covers every field. */
  ruleFor(key: string): MergeRule | undefined {
    if (!this.rules.length) return undefined;
    const pattern = removeKeyIndices(key);
    return (
      this.rules.find(({ operationKey }) => operationKey === pattern) ??
      this.rules.find((rule) => rule.operation === Const.MERGE_RULES_WRITE_CONFLICT && !rule.operationKey)
    );
  }

  /** Tells the keys in the new document whose value is made of all values, not the first: sums, joined texts and the like. */
  readonly isMadeOfAll = (key: string): boolean => {
    const { operation } = this.ruleFor(ownerOf(key, this.endOf)) ?? {};
    return operation !== undefined && operation !== Const.MERGE_RULES_WRITE_CONFLICT;
  };
}

/** Whether a field can show several values as one text. */
function holdsText({ keyMap, pages = [] }: Template, key: string): boolean {
  const type = keyMap.find((row) => row.key === key)?.type ?? "";
  return !UNJOINED.has(type) && findFirstPageComponent(pages, key)?.xtype !== "flextable";
}

export function keyMapper(
  relation: FieldMap,
  target: Template,
  { pluck = "", takesPlace }: Place = {},
): KeyMapper {
  const targetOf = fieldMapper(relation, target, takesPlace ? new Set() : keysFilledIn(target));
  // The plucked row and the rows around it, the innermost first: "a.1.b.2." and "a.1.".
  const rows = rowsAround(pluck).reverse();
  const routeOf = (pattern: string): Route => {
    const row = rows.find((path) => pattern.startsWith(removeKeyIndices(path))) ?? "";
    const own = pattern.slice(removeKeyIndices(row).length);
    return { row, own, wanted: targetOf(pattern, own) };
  };
  const routes = memoize(routeOf, MOST_ROUTES);
  // What the row is itself taken into is a part of the same kind: it becomes the first row there.
  const staysInRow = ({ row, wanted }: Route) =>
    row !== "" && Boolean(wanted?.startsWith(removeKeyIndices(row)));
  const ownKeys = relation.map.map((each) => {
    const route = routes(each.sourceKey);
    return { ...each, sourceKey: staysInRow(route) ? each.sourceKey : route.own };
  });
  const levelsOf = levelsInto(ownKeys);

  return (key) => {
    const route = routes(removeKeyIndices(key));
    const { row, own, wanted } = route;
    if (wanted === undefined || !key.startsWith(row)) return undefined;
    // The fields of a plucked row become fields of the document itself.
    const rest = key.slice(row.length);
    const levels = levelsOf(wanted);
    if (wanted === own && levels <= levelsAround(own)) return rest;
    const placed = staysInRow(route) ? row.replace(ROW_INDICES, ".0.") + rest : rest;
    return spacedKey(placed, wanted, levels);
  };
}

/**
 * Tells which field of the target takes one of a source, whose key in its row is given, too. What is mapped to a field wins
 * over the field of the same key, and what is stored beside a value goes with it.
 * @param filledIn the fields that take only what is mapped to them
 */
function fieldMapper({ map, mapAllKeys }: FieldMap, { keyMap }: Template, filledIn: ReadonlySet<string>) {
  const known = new Set(keyMap.map(({ key }) => key));
  for (const { key } of totalsOf(keyMap)) known.delete(key); // they follow from the rows
  const there = map.filter(({ targetKey }) => known.has(targetKey));
  const targets = new Map(there.map(({ sourceKey, targetKey }) => [sourceKey, targetKey]));
  const free = new Set(known);
  for (const targetKey of [...targets.values(), ...filledIn]) free.delete(targetKey);
  const endOf = detailEnds(keyMap);

  return function targetOf(pattern: string, own: string): string | undefined {
    const mapped = targets.get(pattern);
    if (mapped !== undefined) return mapped;
    const field = fieldOf(pattern, targets);
    const beside = targets.has(field) ? targets.get(field) + pattern.slice(field.length) : "";
    if (free.has(beside)) return beside;
    // Of several choices, only that somebody has emptied them lies under the key of their field.
    if (!known.has(own) && !own.endsWith(CHOICES))
      return targetOf(pattern + CHOICES, own + CHOICES)?.replace(/\._$/, "");
    if (!mapAllKeys || !free.has(own)) return undefined;
    const end = endOf(own)?.length;
    if (!end) return own;
    const owner = own.slice(0, -end);
    return targetOf(pattern.slice(0, -end), owner) === owner ? own : undefined;
  };
}
