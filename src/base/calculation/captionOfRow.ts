import { shownText } from "../numbers/numberFormat";
import { asShown } from "./asShown";
import type { FormulaInput } from "./bindRows";
import type { DerivingForm } from "./Derived";

const PLACEHOLDER = /\{([^{}]*)\}/g;

/** What a repeated page is called: "Room {Counter}: {rooms.name}" with its own data. The path is that of its row. */
export function captionOfRow(
  { inputs, template }: Pick<DerivingForm, "inputs" | "template">,
  caption: string,
  rowPath: string,
  position: number,
): string {
  const values = inputs.getTplValues(caption);
  return caption.replace(PLACEHOLDER, (whole, name: string) => {
    if (name === "Index") return String(position);
    if (name === "Counter") return String(position + 1);
    const input = values?.get(name);
    if (!input) return whole;
    const [value] = asShown([valueInRow(input, rowPath)], name, template);
    return shownText(value);
  });
}

function valueInRow(input: FormulaInput, rowPath: string): unknown {
  if ("value" in input) return input.value;
  return input.records.find(({ k }) => k.startsWith(rowPath))?.v;
}
