import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { plainText } from "../../src/base/text/plainText.ts";

/** Some fields show markup as such, and whoever can't type a line break into a cell writes "<br>". */
export function withoutMarkup(value: unknown, { xtype, htmlEncode }: PageComponent): unknown {
  if (typeof value !== "string") return value;
  if (xtype === "displayfield" && !htmlEncode) return plainText(value);
  return xtype === "gridcol" ? value.replace(/<br\s*\/?>/gi, "\n") : value;
}

/** A box with its label: "☑ Organic". */
export function checkText(isChecked: unknown, { xtype, boxLabel }: PageComponent): string {
  const [on, off] = xtype === "radio" ? ["●", "○"] : ["☑", "☐"];
  return `${isChecked ? on : off}\u00a0${plainText(boxLabel)}`;
}
