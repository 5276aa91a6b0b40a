import type { ApiAnswer } from "./FetchApiService";

/** A file to hand to the user. */
export interface Download {
  data: string;
  filename?: string;
}

/** The answer as a file, under the name that its headers give. */
export function downloadOf({ data, headers }: ApiAnswer<string>, usualName: string): Download {
  const disposition = headers.get("Content-Disposition") ?? "";
  const [, encoded] = /filename\*=UTF-8''([^;]+)/i.exec(disposition) ?? [];
  const [, plain] = /filename="?([^";]+)/i.exec(disposition) ?? [];
  return { data, filename: encoded ? decodeURIComponent(encoded) : (plain ?? usualName) };
}
