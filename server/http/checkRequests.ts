import type { FastifyInstance } from "fastify";
import type { TSchema } from "typebox";
import { Compile } from "typebox/compile";
import { Value } from "typebox/value";
import { Refusal } from "./Refusal.ts";

/** Holds bodies and queries against their routes' schemas: what doesn't fit is a 400 that names the member. */
export function checkRequests(app: FastifyInstance): void {
  app.setValidatorCompiler<TSchema>(({ schema, httpPart }) => {
    let validator: ReturnType<typeof Compile> | undefined;
    return (sent) => {
      validator ??= Compile(schema);
      const value = httpPart === "body" ? (sent ?? {}) : Value.Convert(schema, withoutBlanks(sent));
      unsetNulls(schema, value);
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
  anyOf?: Shape[];
  $ref?: string;
  $defs?: Record<string, Shape>;
}

/** Devices write null for a member that is not set; handlers meet it as undefined, as their types say. */
function unsetNulls(shape: Shape, value: unknown, definitions = shape.$defs): void {
  if (typeof value !== "object" || value === null) return;
  const known = shape.$defs ?? definitions;
  const { properties = {}, items, anyOf = [] } = (shape.$ref && known?.[shape.$ref]) || shape;
  if (Array.isArray(value)) {
    const ofItems = items ?? anyOf.find((choice) => choice.items)?.items;
    if (ofItems) for (const item of value) unsetNulls(ofItems, item, known);
    return;
  }
  for (const [name, member] of Object.entries(properties)) {
    if ((member.type || member.enum) && Reflect.get(value, name) === null)
      Reflect.set(value, name, undefined);
    else unsetNulls(member, Reflect.get(value, name), known);
  }
}

function refusalOf([{ instancePath, message }]: { instancePath: string; message: string }[]): Refusal {
  const member = instancePath.slice(1).replaceAll("/", ".");
  return new Refusal(400, `${member ? `"${member}"` : "The request"} ${message}.`);
}
