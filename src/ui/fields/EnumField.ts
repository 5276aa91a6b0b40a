import { registerType } from "../Component";
import { TagField } from "./TagField";

/** Picks several flags, each a power of two. Its value is their sum, or null when there is none. */
class EnumField extends TagField {
  protected override chosenIn(value: unknown): readonly unknown[] {
    return typeof value === "number" ? flagsOf(value) : [];
  }

  protected override valueWith(chosen: readonly unknown[]): unknown {
    return chosen.length ? chosen.reduce((sum: number, flag) => sum + Number(flag), 0) : null;
  }

  protected override readValue(given: unknown): unknown {
    if (typeof given === "number") return given || null;
    return this.valueWith(super.readValue(given) as readonly unknown[]);
  }
}

/** The flags in a sum, the lowest first: 13 is made of 1, 4 and 8. */
function flagsOf(sum: number): number[] {
  const digits = [...sum.toString(2)].reverse();
  return digits.flatMap((digit, position) => (digit === "1" ? [2 ** position] : []));
}

registerType("vexo-enumfield", EnumField);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-enumfield": typeof EnumField;
  }
}
