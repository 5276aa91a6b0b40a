/*
 * Schemas for the values, file references and attachment details that clients send. They bound the
 * length of keys and the number of entries, while the values themselves stay unchecked.
 */
import { Type } from "typebox";
import { anyObject, flag, list, number, object, some, text, texts } from "../base/schemas.ts";
import { MOST_FILES, MOST_VALUES } from "../records/FormContent.ts";

export const dataKey = Type.String({ maxLength: 1000 });

/** Values are as long as the body lets them be. */
export const dataEntries = list(
  object({ k: dataKey }, { v: Type.Unknown(), filledIn: Type.Union([flag, Type.Literal("ahead")]) }),
  {
    maxItems: MOST_VALUES,
  },
);
/**
 * Three is only the upper bound: fewer numbers, or no `coordinates`, pass too.
 */
export const place = some({ coordinates: list(number, { maxItems: 3 }) });
/**
 * Only `key` is required; a reference may come without its other members.
 */
export const fileRefs = list(
  object(
    { key: dataKey },
    { property: text, fileId: text, storeId: text, location: place, timestamp: text, option: number },
  ),
  { maxItems: MOST_FILES },
);

/** What users may say about an attachment. */
export const sentAttachment = some({
  attachmentId: text,
  fileId: text,
  keys: texts,
  passToChildren: flag,
  passToPartners: flag,
  attachmentTypeId: text,
  customValues: anyObject,
});
