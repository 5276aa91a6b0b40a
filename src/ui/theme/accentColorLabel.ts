import { capitalized } from "../../base/text/strings";

/** How an accent is called on screen: "deepOrange" is "Deep Orange". */
export function accentColorLabel(name: string): string {
  return capitalized(name.replace(/[A-Z]/g, " $&"));
}
