import { namedPath, placedPath, withShownAgain } from "../../base/entries/rowNames";
import type { Form } from "../../data/documents/Form";
import type { OpenForm } from "./OpenForm";

/** The rows that a data key lies in. Names of blocks, in braces, may hold anything. */
const ROWS = /^[^{]*\.\d+\./;

/** The pages of a document that another tab has changed since. What was being typed there belongs to its row, wherever that is. */
export class OutdatedPages {
  readonly #typed: readonly (readonly [dataKey: string, text: string])[];

  /** @param shown the document as the pages show it, if that is known */
  constructor(
    readonly form: OpenForm,
    readonly shown: Form | undefined,
  ) {
    // What the other tab has known as refused, it may have mended.
    this.#typed = Object.entries(form.refusedTexts.open).filter(
      ([dataKey, text]) => shown?.refusedTexts[dataKey] !== text,
    );
  }

  /** What was being typed. */
  get texts(): readonly string[] {
    return this.#typed.flatMap(([, text]) => text || []);
  }

  /** Lets the document's next pages enter what was being typed. Returns the texts that have no place any more. */
  handOn(): readonly string[] {
    const typed = this.#typed.map(([dataKey, text]) => [this.#keyNow(dataKey), text] as const);
    this.form.document.typedTexts = Object.fromEntries(typed.filter(([dataKey]) => dataKey));
    return typed.flatMap(([dataKey, text]) => (dataKey ? [] : text || []));
  }

  #keyNow(dataKey: string): string | undefined {
    const { shown, form } = this;
    const [rows] = ROWS.exec(dataKey) ?? [];
    if (!rows) return dataKey;
    const part = rows.replace(/\.\d+\.$/, "");
    // The rows of a flexible table have no names: it is one value.
    if (!shown || shown.getValue(part) !== form.document.getValue(part)) return undefined;
    const path = placedPath(this.#namesIn(form.document), namedPath(this.#namesIn(shown), rows));
    return path && path + dataKey.slice(rows.length);
  }

  #namesIn({ rowNames }: Form) {
    return withShownAgain(rowNames, this.form.template.repeaters);
  }
}
