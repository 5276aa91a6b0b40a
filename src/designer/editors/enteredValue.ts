/*
 * Turns the text entered for a field into the key and value that a document would hold.
 * entryOfText looks the field up, tries the cases in which the text names a button or a choice,
 * and leaves the rest to readAs, which converts by the type in the key map.
 */
import { DATE_FORMAT, parseTypedDate, readDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { readTime } from "../../base/dates/readTime";
import type { DataEntry } from "../../base/entries/DataEntry";
import { roundTo } from "../../base/numbers/decimals";
import { findFirstPageComponent } from "../../base/templates/findPageComponents";
import type { PageComponent } from "../../base/templates/PageComponent";
import { placesOf } from "../../base/templates/placesOf";
import { unnamedButton } from "../../base/templates/radioButtons";
import { removeKeyIndices } from "../../base/text/strings";
import { readFlag } from "../../base/values/readFlag";
import type { Template } from "../../data/templates/Template";
import { valueToStore } from "./defaultData/entries";
import { valueOfChoice } from "./defaultData/followingDetails";

/**
 * What a document holds for a text that a designer enters for a field: the same as when the designer types it there. Whoever
 * opens the document may write numbers and dates in another way. Nothing where the text stands for itself.
 */
export function entryOfText(
  dataKey: string,
  text: string,
  template: Template,
  spellNumber = (number: string) => number,
): DataEntry | undefined {
  // The template is searched by the key without indices, while the returned entry keeps those of
  // dataKey.
  const schemaKey = removeKeyIndices(dataKey);
  const field = findFirstPageComponent(template.pages, schemaKey);
  if (!field) return undefined;
  const button = unnamedButton(field, text);
  // The button's key replaces the last part of dataKey: "a.b" and a button key "c" give "a.c".
  // Without a dot, lastIndexOf gives -1, the slice is empty and the button's key stands alone.
  if (button) return { k: dataKey.slice(0, dataKey.lastIndexOf(".") + 1) + button.k, v: button.v };
  const type = template.keyMap.find(({ key }) => key === schemaKey)?.type;
  const v =
    valueOfChoice(dataKey, text, template) ??
    readAs(type, type === "number" ? spellNumber(text) : text, { ...field, ...field.editor });
  // Compared with undefined, so that false and 0 still make an entry.
  return v === undefined ? undefined : { k: dataKey, v };
}

function readAs(type: string | undefined, text: string, field: PageComponent): unknown {
  const format = typeof field.format === "string" && field.format ? field.format : undefined;
  if (type === "boolean") return readFlag(text);
  if (type === "time") return readTime(text, format);
  if (type === "date") {
    const date = readDate(text) ?? parseTypedDate(text, format ?? DATE_FORMAT);
    return date && formatDate(date, "Y-m-d");
  }
  const number = type === "number" && valueToStore({ v: text, forceString: false }, true);
  // For the types not handled above, number is false and the result undefined.
  return typeof number === "number" ? roundTo(number, placesOf(field)) : undefined;
}
