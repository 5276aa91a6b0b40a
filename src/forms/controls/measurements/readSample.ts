import { marksInDoubt, parseKeyedNumber, parseNumber } from "../../../base/numbers/numberFormat";
import { NOT_DETECTED } from "../../../base/templates/controlTypes";
import { isMobile } from "../../../ui/fields/device";

export const NO_RESULT = 'This is no result: enter a number, "ND" or "No Test".';

/** Results have any number of decimals. */
const readTyped = (text: string) => (isMobile ? parseKeyedNumber : parseNumber)(text, marksInDoubt(text));

/**
 * What was found in a sample, from a typed or pasted text: an amount, "ND", or null for no test. Undefined when the
 * whole text is none of these: a sign or a unit beside a number changes what the number means.
 */
export function readSample(text: string, readNumber = readTyped) {
  const words = text.trim().toUpperCase();
  if (words === "ND") return NOT_DETECTED;
  if (["", "NO TEST", "—"].includes(words)) return null;
  const found = readNumber(text);
  return found !== undefined && (found >= 0 || found === NOT_DETECTED) ? found : undefined;
}
