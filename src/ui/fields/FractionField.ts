/*
 * Lets a number field work with fractions by translating at its edges. Typed text that reads as a
 * fraction is turned into decimal text before the inherited parsing and checking see it, and
 * numbers are turned back into fractions for display.
 */
import { fractionText, readFraction, readPaddedFraction } from "../../base/numbers/fractions";
import { plainNumber, separators } from "../../base/numbers/numberFormat";
import { registerType, settings } from "../Component";
import { NumberField } from "./NumberField";

const fractionSettings = {
  /** Shows decimals. Fractions can be typed all the same. */
  showDecimal: false,
  decimalPrecision: 12,
  /** Phones' number keyboards have no fractions. */
  inputMode: undefined as "decimal" | undefined,
};

/** A number that can be typed and shown as a fraction: "3/8", "1 1/2". */
class FractionField extends settings(fractionSettings, NumberField) {
  protected override valueToRaw(value: unknown): string {
    // Zero, empty values and whatever isn't a number take the inherited way.
    return value && typeof value === "number" && !this.showDecimal
      ? fractionText(value)
      : super.valueToRaw(value);
  }

  protected override rawToValue(text: string): unknown {
    return super.rawToValue(this.#withoutFraction(text));
  }

  protected override textError(text: string): string | undefined {
    // Checks the same translated text that rawToValue parses, so "3/8" isn't refused for its
    // slash.
    return super.textError(this.#withoutFraction(text));
  }

  protected override readPasted(text: string): unknown {
    // With ?? a pasted fraction that comes to 0 still counts.
    return readPaddedFraction(text) ?? super.readPasted(text);
  }

  #withoutFraction(text: string): string {
    const value = readFraction(text);
    // The inherited parser expects the field's own separator: with a comma, "1 1/2" goes on as
    // "1,5".
    return value === undefined ? text : plainNumber(value, this.decimalSeparator ?? separators.decimal);
  }
}

registerType("vexo-fractionfield", FractionField);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-fractionfield": typeof FractionField;
  }
}
