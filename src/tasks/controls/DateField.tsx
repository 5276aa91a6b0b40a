import { reaction, runInAction } from "mobx";
import { observer } from "mobx-react-lite";
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { parseTypedDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { type FieldProps, useShownError } from "../../embedded/controls/ControlledField";
import { formatUtcDate } from "../../embedded/dates";
import type { BaseField } from "../../ui/fields/BaseField";
import { Field } from "../../ui/fields/Field";
import "./controls.css";

/** What a date field reports for a typed text that is no date. */
export const INVALID_DATE = "INVALID DATE";
export const MIN_TASK_DATE = "2010-01-01T00:00:00Z";

const FORMAT = "d/m/Y";
/** Whole dates only: the text counts after each key, and "12/01" would be a day on its way to another. */
const altFormats = ["j M Y", "j.n.Y", "j-n-Y", "Y-m-d"];

interface DateFieldProps extends FieldProps<string> {
  minDate?: string;
  onFocus?: () => void;
}

/**
 * A calendar day, the same in every time zone. Its value is a UTC text, for a chosen day that of its midnight;
 * the empty text without a date; or `INVALID_DATE`.
 */
export const DateField = observer((props: DateFieldProps) => {
  const { label, value, onChange, onFocus, error, minDate, ...rest } = props;
  const [field, setField] = useState<BaseField>();
  const latest = useRef({ value, onChange, onFocus });
  latest.current = { value, onChange, onFocus };

  const showValue = useCallback(
    (shown: string) => {
      if (!field || shown === INVALID_DATE || dayTyped(field.text) === midnightOf(shown)) return;
      runInAction(() => {
        field.set({ typedText: undefined });
        field.setValue(calendarDayOf(shown));
      });
    },
    [field],
  );
  useLayoutEffect(() => showValue(value), [showValue, value]);
  // What its owner hasn't taken isn't left standing.
  useEffect(() => field?.on("blur", () => showValue(latest.current.value)), [field, showValue]);
  useShownError(field, error);

  useEffect(() => {
    const report = (day: string) =>
      day === midnightOf(latest.current.value) || latest.current.onChange?.(day);
    return reaction(() => dayTyped(field?.text), report);
  }, [field]);

  useEffect(() => field?.on("focus", () => latest.current.onFocus?.()), [field]);

  const day = dayTyped(field?.text);
  return (
    <div className="field field-label-above">
      <div className="field-label">
        <label htmlFor={field?.id}>{label}</label>
        {/* Documents write dates as their user's language does: 1/5 may be the fifth of January there. */}
        {day !== INVALID_DATE && <span className="day-in-words">{formatUtcDate(day, "D MMM")}</span>}
      </div>
      <Field
        type="datefield"
        ariaLabel={label}
        format={FORMAT}
        altFormats={altFormats}
        emptyText="DD/MM/YYYY"
        checkChangeBuffer={0}
        validateOnFocusLeave={false}
        minValue={calendarDayOf(minDate)}
        field={setField}
        {...rest}
      />
    </div>
  );
});

function dayTyped(text = ""): string {
  if (!text.trim()) return "";
  const date = parseTypedDate(text, FORMAT, altFormats);
  return date ? `${formatDate(date, "Y-m-d")}T00:00:00Z` : INVALID_DATE;
}

function midnightOf(value: string): string {
  return value === INVALID_DATE ? value : formatUtcDate(value, "YYYY-MM-DD[T00:00:00Z]");
}

/** Without a time, so that the field reads it as that day on this device. */
function calendarDayOf(value: string | undefined): string | null {
  return value && value !== INVALID_DATE ? formatUtcDate(value, "YYYY-MM-DD") : null;
}
