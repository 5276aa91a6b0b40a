import { parseNumber, plainNumber, separators } from "../../base/numbers/numberFormat";
import { isBlank } from "../../base/values/isEmpty";
import { registerType, settings } from "../Component";
import { BaseField } from "./BaseField";

const sliderSettings = { minValue: 0, maxValue: 100, increment: 1 };

/** A number chosen by dragging. */
export class Slider extends settings(sliderSettings, BaseField) {
  /** Where the thumb stands, from 0 to 1. An empty slider stands at its least value. */
  get position(): number {
    const { minValue, maxValue } = this;
    return (Number(this.text || minValue) - minValue) / (maxValue - minValue || 1);
  }

  /** The chosen number as the user writes numbers. */
  get shownNumber(): string {
    return this.text && plainNumber(Number(this.text), separators.decimal);
  }

  protected override readValue(given: unknown): unknown {
    if (isBlank(given)) return null;
    const value = Number(given);
    return Number.isNaN(value) ? null : Math.min(Math.max(value, this.minValue), this.maxValue);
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
