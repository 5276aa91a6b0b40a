import { readDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import type { Component } from "../../ui/Component";

/** The value as documents store it, by the kind of component that holds it. */
export function formatValue(value: unknown, component: Component): unknown {
  switch (component.type) {
    case "datefield":
    case "datecol": {
      const date = readDate(value);
      if (date) return formatDate(date, "Y-m-d");
      return typeof value === "string" ? value : null; // what an older document holds
    }
    case "timefield":
    case "timecol":
      return value instanceof Date ? formatDate(value, "H:i") : (value ?? "");
    default:
      return value;
  }
}
