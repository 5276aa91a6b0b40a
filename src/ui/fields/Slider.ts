import { parseNumber, plainNumber, separators } from "../../base/numbers/numberFormat";
import { limitError } from "../../base/numbers/numberLimits";
import { isBlank } from "../../base/values/isEmpty";
import { registerType, settings } from "../Component";
import { BaseField } from "./BaseField";

const sliderSettings = { minValue: 0, maxValue: 100, increment: 1 };

/** A number chosen by dragging. */
export class Slider extends settings(sliderSettings, BaseField) {
  /** Where the thumb stands. An empty slider stands at its least value, one beyond its ends at the nearer one. */
  get thumb(): number {
    const { minValue, maxValue } = this;
    return Math.max(Math.min(Number(this.text || minValue), maxValue), minValue);
  }

  /** The same as a part of the way, from 0 to 1. */
  get position(): number {
    const { minValue, maxValue } = this;
    return (this.thumb - minValue) / (maxValue - minValue || 1);
  }

  /** The chosen number as the user writes numbers. */
  get shownNumber(): string {
    return this.text && plainNumber(Number(this.text), separators.decimal);
  }

  /** Where nobody can move the thumb, the limits are only how far it goes. */
  override refusalOf(value: unknown): string | undefined {
    return this.isReadOnly ? undefined : limitError(value, this);
  }

  /** A value from when the slider had other ends stays as it is. */
  protected override readValue(given: unknown): unknown {
    const value = isBlank(given) ? Number.NaN : Number(given);
    return Number.isNaN(value) ? null : value;
  }

  protected override readPasted(text: string): unknown {
    return parseNumber(text);
  }

  protected override rawToValue(text: string): unknown {
    return this.readValue(text);
  }
}

registerType("touchslider", Slider);

declare module "../components/types" {
  interface ComponentTypes {
    touchslider: typeof Slider;
  }
}
