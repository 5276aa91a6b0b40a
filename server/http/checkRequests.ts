import type { FastifyInstance } from "fastify";
import type { TSchema } from "typebox";
import { Compile } from "typebox/compile";
import { Value } from "typebox/value";
import { Refusal } from "../base/Refusal.ts";
import { isSmall } from "../base/schemas.ts";

/** Ten times as many as anything has. Each can take a row of its own. */
const MOST_OTHERS = 1000;

/** Holds bodies and queries against their routes' schemas: what doesn't fit is a 400 that names the member. */
export function checkRequests(app: FastifyInstance): void {
  app.setValidatorCompiler<TSchema>(({ schema, httpPart }) => {
    let validator: ReturnType<typeof Compile> | undefined;
    return (sent) => {
      validator ??= Compile(schema);
      const value = httpPart === "body" ? (sent ?? {}) : Value.Convert(schema, withoutBlanks(sent));
      const others = tidy(schema, value, { isBody: httpPart === "body" });
      if (others) return { error: new Refusal(400, others) };
      return validator.Check(value) ? { value } : { error: refusalOf(validator.Errors(value)) };
    };
  });

  app.addHook("preHandler", async (request) => {
    if (!request.routeOptions.schema?.body) Object.defineProperty(request, "body", { get: undeclared });
  });
}

function undeclared(): never {
  throw new Error("A route that reads its body declares it: takes(schema).");
}

/** Devices write "limit=" for a parameter that they don't set. */
function withoutBlanks(query: object): object {
  return Object.fromEntries(Object.entries(query).filter(([, value]) => value !== ""));
}

interface Shape {
  type?: unknown;
  enum?: unknown;
  properties?: Record<string, Shape>;
  items?: Shape;
  maxItems?: number;
  anyOf?: Shape[];
  keepsOthers?: number;
  $ref?: string;
  $defs?: Record<string, Shape>;
}

/** What a schema takes over from those around it. */
interface Around {
  isBody?: boolean;
  keepsOthers?: number;
  definitions?: Record<string, Shape>;
}

/**
 * Leaves out what no schema declares, and nulls, which devices write for a member that is not set: handlers meet it as
 * undefined, as their types say. Returns what is wrong with the others of an object that keeps them, or which list is too
 * long: the validator would look at each of its items for seconds before it says so.
 */
function tidy(shape: Shape, value: unknown, around: Around = {}): string | undefined {
  if (typeof value !== "object" || value === null) return undefined;
  const definitions = shape.$defs ?? around.definitions;
  const meant = (shape.$ref && definitions?.[shape.$ref]) || shape;
  const { properties, items, anyOf = [], keepsOthers = around.keepsOthers } = meant;
  const below = { definitions, keepsOthers };
  if (Array.isArray(value)) {
    const ofItems = items ?? anyOf.find((choice) => choice.items)?.items;
    // The items of a body that is a list are records, too.
    const ofItem = { ...below, isBody: around.isBody };
    return ofItems && firstOf(value, (item) => tidy(ofItems, item, ofItem));
  }
  if (!properties) {
    const ofObject = anyOf.find((choice) => choice.properties);
    return ofObject && tidy(ofObject, value, below);
  }
  const others: Record<string, unknown> = {};
  return (
    firstOf(Object.entries(value), ([name, sent]) => {
      const member = Object.hasOwn(properties, name) ? properties[name] : undefined;
      // What a record was changed from has the members of the record, and so has what was taken back of it.
      if (around.isBody && (name === "changedFrom" || name === "takenBack")) return tidy(shape, sent);
      const most = member?.maxItems ?? Number.POSITIVE_INFINITY;
      if (Array.isArray(sent) && sent.length > most)
        return `"${name}" must not have more than ${most} items.`;
      if (member && sent !== null) return tidy(member, sent, below);
      if (member && (member.type || member.enum)) Reflect.set(value, name, undefined);
      else if (!member && keepsOthers) others[name] = sent;
      else if (!member) Reflect.deleteProperty(value, name);
      return undefined;
    }) ?? faultOf(others, keepsOthers)
  );
}

function faultOf(others: Record<string, unknown>, most = 0): string | undefined {
  const names = Object.keys(others);
  if (!names.length || most === Number.POSITIVE_INFINITY) return undefined;
  if (names.length > MOST_OTHERS) return `The request has more than ${MOST_OTHERS} unknown members.`;
  if (isSmall(others, most + 2)) return undefined;
  return `What else the request holds (${names.slice(0, 3).join(", ")}) must not have more than ${most} characters.`;
}

function firstOf<T>(items: Iterable<T>, find: (item: T) => string | undefined): string | undefined {
  for (const item of items) {
    const found = find(item);
    if (found) return found;
  }
  return undefined;
}

function refusalOf([{ instancePath, message }]: { instancePath: string; message: string }[]): Refusal {
  const member = instancePath.slice(1).replaceAll("/", ".");
  return new Refusal(400, `${member ? `"${member}"` : "The request"} ${message}.`);
}
