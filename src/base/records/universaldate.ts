import { date, type Field } from "./fields";

type Options = Partial<Pick<Field<Date | null>, "readOnly" | "from" | "checks">>;

/**
 * A calendar date with a time of day that is the same everywhere: what the text says in UTC is what the device's
 * own calendar and clock show.
 */
export function universaldate(options: Options = {}): Field<Date | null> {
  return date({ read, write, ...options });
}

/** Built from the parts, because the offset between the two zones can change in the hours between them. */
function read(raw: unknown): Date | null {
  if (raw instanceof Date) return raw;
  const utc = new Date(typeof raw === "string" && raw ? raw : Number.NaN);
  if (Number.isNaN(utc.getTime())) return null;
  const local = new Date(2000, 0);
  local.setFullYear(utc.getUTCFullYear(), utc.getUTCMonth(), utc.getUTCDate());
  local.setHours(utc.getUTCHours(), utc.getUTCMinutes(), utc.getUTCSeconds());
  return local;
}

function write(value: Date | null): string | null {
  if (!(value instanceof Date) || Number.isNaN(value.getTime())) return null;
  const utc = new Date(0);
  utc.setUTCFullYear(value.getFullYear(), value.getMonth(), value.getDate());
  utc.setUTCHours(value.getHours(), value.getMinutes(), value.getSeconds());
  return utc.toISOString().replace(".000", "");
}
