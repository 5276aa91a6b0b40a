import { tryParseJson } from "../../base/text/tryParseJson";

/** The page's local storage, with records and lists as JSON texts. */
export class LocalStorageService {
  /** Nothing for a missing key, and for a record that can't be read any more. */
  getItem(key: string): unknown {
    const text = localStorage.getItem(key);
    if (text === null || text === "null" || text === "undefined") return undefined;
    return /^[{[]/.test(text) ? tryParseJson(text) : text;
  }

  setItem(key: string, value: unknown): void {
    localStorage.setItem(key, typeof value === "object" ? JSON.stringify(value) : String(value));
  }

  removeItem(key: string): void {
    localStorage.removeItem(key);
  }
}
