import { type NumberMarks, parseNumber } from "../numbers/numberFormat";
import { plainMarks } from "../numbers/numberLimits";
import { TableMarks } from "../numbers/TableMarks";

const TICKED = /^(?:true|on|1)$/i;
const anyMarks = new TableMarks();

/**
 * What a stored value says in a field of the type, as the schema names it. Where the field was of another type before, texts
 * are there that it can't hold. "No" ticks no box, and whatever ticks none is nothing. "1,5" can only be one number.
 * @param marks tell how "1,234" is meant
 */
export function valueOfType(stored: unknown, type: string | null | undefined, marks?: NumberMarks): unknown {
  if (typeof stored !== "string") return stored;
  if (type === "boolean") return TICKED.test(stored) || null;
  return (type === "number" ? numberIn(stored, marks) : undefined) ?? stored;
}

function numberIn(text: string, marks?: NumberMarks): number | undefined {
  const plain = parseNumber(text, plainMarks);
  if (plain !== undefined) return plain;
  const [number, other] = anyMarks.numbersIn(text);
  return other === undefined ? number : marks && parseNumber(text, marks);
}
