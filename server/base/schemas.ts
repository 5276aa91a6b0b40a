import { type TArrayOptions, type TProperties, type TSchema, Type } from "typebox";
import { LONGEST_PROSE, LONGEST_TEXT } from "../../src/base/text/longest.ts";

/** In characters of JSON: what an object may hold besides its declared members, and one that nobody reads in all. */
const MOST_KEPT = 20_000;

/** Names, ids and patterns: ten times the longest that users have. */
export const text = Type.String({ maxLength: LONGEST_TEXT });
/** What people write in paragraphs, and long formulas. */
export const prose = Type.String({ maxLength: LONGEST_PROSE });
export const flag = Type.Boolean();
export const number = Type.Number();
export const count = Type.Integer({ minimum: 0, maximum: 2 ** 31 });
/** A body that is no JSON, or may be as long as its route lets it be. */
export const raw = Type.Unknown();
/** Anything that the server only keeps. */
export const anything = small(Type.Unknown());
export const texts = list(text);
/** An object whose members the server only keeps. */
export const anyObject = small(Type.Record(Type.String(), Type.Unknown()));

/** The same, with a limit for all that it holds together. */
export function small<Schema extends TSchema>(schema: Schema, most = MOST_KEPT) {
  return Type.Refine(
    schema,
    (value) => isSmall(value, most),
    () => `must not have more than ${most} characters`,
  );
}

/** Ten times as many items as the largest companies have, unless a route says otherwise. */
export function list<Item extends TSchema>(item: Item, options: TArrayOptions = {}) {
  return Type.Array(item, { maxItems: 10_000, ...options });
}

/** A date or a time that `Date.parse` reads, or none. */
export const moment = Type.Refine(
  text,
  (value) => value === "" || !Number.isNaN(Date.parse(value)),
  () => "must be a date",
);

/**
 * An object with members that it must have, and others that may be missing or null. What else a client sends is left
 * out before anybody reads it.
 */
export function object<Needed extends TProperties, Others extends TProperties = Record<never, never>>(
  needed: Needed,
  others = {} as Others,
) {
  const members = Object.entries(others).map(([name, schema]) => [name, Type.Optional(schema)]);
  const optional = Object.fromEntries(members) as { [Name in keyof Others]: Type.TOptional<Others[Name]> };
  return Type.Object({ ...needed, ...optional });
}

/** An object of which every member may be missing or null. */
export function some<Members extends TProperties>(members: Members) {
  return object({}, members);
}

/** The same, and its objects keep whatever else a client sends, up to a limit for all that together. */
export function withOthers<Schema extends TSchema>(schema: Schema, keepsOthers = MOST_KEPT): Schema {
  // A schema's kind is no enumerable member.
  return Object.defineProperties(
    { keepsOthers },
    Object.getOwnPropertyDescriptors(schema),
  ) as object as Schema;
}

export function isSmall(value: unknown, most: number): boolean {
  if (typeof value !== "object" || value === null) return String(value).length <= most;
  return JSON.stringify(value).length <= most;
}

const KILOBYTE = 1024;
export const MEGABYTE = 1024 * KILOBYTE;

export interface BodyLimits {
  /** 256 kilobytes when not given. */
  bytes?: number;
  /** How deep objects and lists may lie in one another; 16 when not given. */
  depth?: number;
}

/** The options of a route that takes a body. */
export function takes<Body extends TSchema>(body: Body, { bytes = 256 * KILOBYTE, depth }: BodyLimits = {}) {
  return { schema: { body }, bodyLimit: bytes, config: { depth } };
}

/** For what every user can make many of. */
export const smallBody: BodyLimits = { bytes: 64 * KILOBYTE };

/** For a body that names each of thousands of things. */
export const manyIds: BodyLimits = { bytes: 2 * MEGABYTE };

/** The options of a route that reads its query. A list may come as one value, numbers and flags as texts. */
export function asks<Members extends TProperties>(members: Members) {
  return { schema: { querystring: some(members) } };
}
