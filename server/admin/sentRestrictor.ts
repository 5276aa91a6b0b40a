import { Type } from "typebox";
import { anything, flag, list, object, small, some, text } from "../base/schemas.ts";

const condition = object({ k: text }, { v: anything, symbol: text, negate: flag });

/** A filter over documents. What is left of a mistyped one would cover more than was meant, and is refused. */
export const sentRestrictor = Type.Refine(
  small(some({ segments: list(object({ data: list(condition) })), isValid: flag })),
  ({ segments, isValid }) => isValid !== false || !segments?.length,
  () => "must be a valid filter",
);
