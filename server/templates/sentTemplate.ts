import { dataEntries, fileRefs, sentAttachment } from "../forms/contentFrom.ts";
import { flag, list, number, object, some, text, texts } from "../http/schemas.ts";

const relation = {
  action: number,
  createRemote: flag,
  mapAllKeys: flag,
  map: list(some({ sourceKey: text, targetKey: text })),
  rules: list(some({ operation: number, operationKey: text, primaryKeys: texts })),
  pluckKey: text,
  skipDefaultData: flag,
  defaultDataSetKey: text,
};
export const sentMergeSettings = some({ ...relation, target: number });
export const sentMergeTemplate = some({ ...relation, targetId: text, templateId: text, filterKey: text });

const restriction = some({ tagIds: texts, notTagIds: texts, userRoleIds: texts, notUserRoleIds: texts });

/** What the server reads of a template that a designer sends. */
export const sentTemplate = some({
  name: text,
  group: text,
  index: number,
  published: flag,
  hidden: flag,
  divs: texts,
  titleTpl: text,
  thumbnailKey: text,
  primaryKeyStringTemplates: texts,
  files: fileRefs,
  lists: list(some({ key: text, listId: text })),
  keyMap: list(object({ key: text })),
  defaultData: list(object({ data: dataEntries }, { name: text })),
  attachments: list(sentAttachment),
  mergeSettings: sentMergeSettings,
  mergeTemplates: list(sentMergeTemplate),
  accessRestriction: restriction,
  syncSettings: list(
    some({
      categories: texts,
      shared: flag,
      published: flag,
      accessRestriction: restriction,
      syncMatchKeys: texts,
    }),
  ),
});
