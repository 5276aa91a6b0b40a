import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { placesOfValue } from "../../src/base/templates/convertedKeys.ts";
import { expandTemplate, keysOf } from "../contents/expandTemplate.ts";
import type { Form } from "../records/Form.ts";
import { judgedContent } from "../store/judgedContent.ts";
import { anyOf } from "../store/sql.ts";
import type { FormAccess } from "./FormAccess.ts";

export interface CalledForm {
  form: Form;
  /** What it shows to the caller. */
  data: DataEntry[];
  /** Those of the names that stand for it. */
  called: string[];
}

/** Yields, in portions, the documents of a template that one of the names stands for, as a pattern such as "{order}" gives them. */
export async function* formsCalled(
  names: ReadonlySet<string>,
  pattern: string,
  templateId: string,
  access: FormAccess,
): AsyncGenerator<CalledForm[]> {
  const { store } = access;
  const { forms } = store;
  const isLike = keysOf(pattern).map((key) =>
    anyOf(placesOfValue(key).map((place) => forms.texts.hasValueWithin(place, [...names]))),
  );
  const { ids } = await access.select(forms.has("template", [templateId]), ...isLike).page();
  yield* access.readInPortions(ids, (form) => {
    const { data } = access.forDevice(form, judgedContent(store, form));
    const called = expandTemplate(pattern, data).filter((name) => names.has(name));
    return called.length ? [{ form, data, called }] : [];
  });
}
