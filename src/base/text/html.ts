const entities: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

/** Markup that goes into a message as it is. */
class Trusted {
  constructor(readonly markup: string) {}
}

type Part = string | number | boolean | null | undefined | Trusted;

/**
 * Markup in which every value is encoded: html`Delete "${tag.name}"?`. A list gives one line for each entry;
 * null, undefined and false give nothing.
 */
export function html(markup: TemplateStringsArray, ...values: (Part | readonly Part[])[]): string {
  return markup.reduce(
    (whole, next, index) => whole + [values[index - 1]].flat().map(encode).join("<br>") + next,
  );
}

/** Marks a value for `html` as markup already, such as the result of another `html`. */
export function trusted(markup: string): Trusted {
  return new Trusted(markup);
}

function encode(part: Part): string {
  if (part instanceof Trusted) return part.markup;
  return part === false ? "" : String(part ?? "").replace(/[&<>"']/g, (character) => entities[character]);
}
