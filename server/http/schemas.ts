import { type TProperties, type TSchema, Type } from "typebox";

export const text = Type.String();
export const flag = Type.Boolean();
export const number = Type.Number();
export const count = Type.Integer({ minimum: 0, maximum: 2 ** 31 });
export const anything = Type.Unknown();
export const list = Type.Array;
export const texts = list(text);
/** An object whose members the server only keeps. */
export const anyObject = Type.Record(text, anything);
/** A date or a time that `Date.parse` reads, or none. */
export const moment = Type.Refine(
  text,
  (value) => value === "" || !Number.isNaN(Date.parse(value)),
  () => "must be a date",
);

/** An object with members that it must have, and others that may be missing or null. Unknown ones are kept. */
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

export const MEGABYTE = 1024 * 1024;

export interface BodyLimits {
  /** A megabyte when not given. */
  bytes?: number;
  /** How deep objects and lists may lie in one another; 16 when not given. */
  depth?: number;
}

/** The options of a route that takes a body. */
export function takes<Body extends TSchema>(body: Body, { bytes, depth }: BodyLimits = {}) {
  return { schema: { body }, bodyLimit: bytes, config: { depth } };
}

/** The options of a route that reads its query. A list may come as one value, numbers and flags as texts. */
export function asks<Members extends TProperties>(members: Members) {
  return { schema: { querystring: some(members) } };
}
