import { regex } from "../text/strings";
import { isEmpty, isMissing } from "../values/isEmpty";
import type { Check } from "./fields";

type Data = Readonly<Record<string, unknown>>;

/** The field must hold something that can be seen. */
export function present(message = "Must be present"): Check<unknown> {
  return (value) => (isMissing(value) ? message : undefined);
}

/** An e-mail address, or nothing. */
export function email(value: unknown): string | undefined {
  return isEmpty(value) || isAddress(value) ? undefined : "Is not a valid email address";
}

/** A list of e-mail addresses, or a text of them with commas between; or nothing. */
export function emails(value: unknown): string | undefined {
  const addresses = typeof value === "string" ? value.split(",") : value;
  const valid = isEmpty(value) || (Array.isArray(addresses) && addresses.every(isAddress));
  return valid ? undefined : "Must be valid email(s)";
}

export function arraynotempty(value: unknown): string | undefined {
  return Array.isArray(value) && value.length ? undefined : "Must be at least one";
}

/** A rule of the record's own. */
export function require<T>(check: (value: T, data: Data) => unknown): Check<T> {
  return (value, data) => (check(value, data) ? undefined : "Must be complete");
}

function isAddress(value: unknown): boolean {
  return typeof value === "string" && regex.email.test(value.trim());
}
