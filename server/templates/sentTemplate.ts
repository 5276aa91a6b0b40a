import { Type } from "typebox";
import {
  anyObject,
  flag,
  list,
  number,
  object,
  prose,
  small,
  some,
  text,
  texts,
  withOthers,
} from "../base/schemas.ts";
import { dataEntries, fileRefs, sentAttachment } from "../http/sentValues.ts";

/** The pages are as long as the route lets them be, with all settings that a designer gives their components. */
const ANY_LENGTH = Number.POSITIVE_INFINITY;

/** In characters of JSON: each of those parts that are looked at in all templates. Routes of their own take no more. */
const MOST_IN_VIEW = 250_000;

/** A template can hold thousands of fields, each with several values and texts. */
const MANY = { maxItems: 100_000 };

const relation = {
  lastChange: text,
  action: number,
  sourceRestrictions: number,
  targetRestrictions: number,
  updateAllKeys: flag,
  prefillFields: list(some({ targetKey: text })),
  createRemote: flag,
  mapAllKeys: flag,
  map: list(some({ sourceKey: text, targetKey: text, update: flag })),
  rules: list(some({ operation: number, operationKey: text, primaryKeys: texts })),
  pluckKey: text,
  skipDefaultData: flag,
  defaultDataSetKey: text,
};
export const sentMergeSettings = withOthers(some({ ...relation, target: number }));
const target = { ...relation, targetId: text, name: text, filterKey: text, filterValue: text };
export const sentMergeTemplate = withOthers(object({ templateId: text }, target));

const negation = Type.Union([texts, flag, Type.Null()]);
const restrictionType = Type.Union([number, text, Type.Null()]);

export const sentRestriction = some({
  tagIds: texts,
  notTagIds: negation,
  userRoleIds: texts,
  notUserRoleIds: negation,
  keys: texts,
  isBlacklist: flag,
  defaultKeyRestrictionType: restrictionType,
  keyRestrictions: list(object({ key: text }, { type: restrictionType })),
});

export const syncMembers = { categories: texts, shared: flag, published: flag, syncMatchKeys: texts };

/** What a page can write: an object there would keep all documents from opening. */
const words = Type.Union([prose, number, flag, Type.Null()]);

const component = Type.Cyclic(
  {
    component: withOthers(
      some({
        key: text,
        itemId: text,
        fieldLabel: words,
        text: words,
        title: words,
        caption: words,
        items: list(Type.Ref("component")),
        /** A table's columns, or a number of them. */
        columns: Type.Union([list(Type.Ref("component")), number, text, Type.Null()]),
      }),
      ANY_LENGTH,
    ),
  },
  "component",
);

/** What the server reads of a template that a designer sends, and what no device could open in another shape. */
export const sentTemplate = withOthers(
  some({
    /** What the device calls its copy, or this upload of it. */
    id: text,
    name: text,
    lastChange: text,
    group: text,
    /** What was changed in the list of templates, as it was before. */
    changedFrom: some({ group: text }),
    index: number,
    published: flag,
    hidden: flag,
    divs: texts,
    titleTpl: text,
    fileTpl: text,
    sortDatesKey: text,
    pages: list(component),
    calculations: list(some({ display: text, formula: prose })),
    conditionalStyles: list(object({ fields: texts }, { rule: prose, style: anyObject, config: anyObject })),
    translations: Type.Record(text, list(object({ k: text, tr: Type.Record(text, Type.Unknown()) }), MANY)),
    repeaters: list(object({ from: text, to: texts })),
    thumbnailKey: text,
    primaryKeyStringTemplates: texts,
    files: fileRefs,
    lists: small(list(some({ key: text, listId: text })), MOST_IN_VIEW),
    keyMap: list(object({ key: text }), MANY),
    defaultData: list(object({ data: dataEntries }, { name: text })),
    attachments: small(list(sentAttachment), MOST_IN_VIEW),
    mergeSettings: sentMergeSettings,
    mergeTemplates: list(some({ ...target, templateId: text })),
    accessRestriction: small(sentRestriction, MOST_IN_VIEW),
    syncSettings: small(list(some({ ...syncMembers, accessRestriction: sentRestriction })), MOST_IN_VIEW),
  }),
  MOST_IN_VIEW,
);
