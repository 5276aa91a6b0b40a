import { shownText } from "../numbers/numberFormat";
import { asShown } from "./asShown";
import type { DerivingForm } from "./Derived";

const PLACEHOLDER = /\{([^{}]*)\}/g;

/** What a repeated page is called: "Room {Counter}: {rooms.name}" with its own data. The path is that of its row. */
export function captionOfRow(
  { inputs, template }: Pick<DerivingForm, "inputs" | "template">,
  caption: string,
  rowPath: string,
  position: number,
): string {
  return caption.replace(PLACEHOLDER, (whole, name: string) => {
    if (name === "Index") return String(position);
    if (name === "Counter") return String(position + 1);
    if (name.startsWith("_")) return whole;
    const input = inputs.valuesOf(name);
    const stored = "value" in input ? input.value : input.records.find(({ k }) => k.startsWith(rowPath))?.v;
    const [value] = asShown([stored], name, template);
    return shownText(value);
  });
}
