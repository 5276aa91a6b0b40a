import { type Static, Type } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import { isMark, namesOfMarked } from "../../src/base/entries/rowMarks.ts";
import { unpackRowNames } from "../../src/base/entries/rowNames.ts";
import { cutTitle } from "../../src/base/text/longest.ts";
import { count, flag, list, moment, number, object, prose, some, text, texts } from "../base/schemas.ts";
import { dataEntries, dataKey, fileRefs, place, sentAttachment } from "../http/sentValues.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import { type FileRef, type FormContent, MOST_VALUES } from "../records/FormContent.ts";

const locationMarker = some({ key: dataKey, type: number, location: place, timestamp: text });

const namesOfRows = Type.Record(dataKey, list(Type.Union([text, count]), { maxItems: MOST_VALUES }));

const optional = {
  /** The name of the copy on its device. */
  id: text,
  sentAt: number,
  formId: text,
  creatorUUID: text,
  /** Devices may hold documents whose titles they haven't cut. */
  title: prose,
  sortDate: text,
  parentIds: list(text, { maxItems: 1000 }),
  replaceFormIds: texts,
  begunWith: text,
  calculated: list(dataKey, { maxItems: MOST_VALUES }),
  /** The version of the template that its results follow. */
  templateChange: text,
  taskEventId: text,
  /** The `lastChange` whose entries give way where the editor has others: the refusal of an earlier attempt has named them. */
  overrules: text,
  editableAgain: flag,
  locationMarkers: list(locationMarker),
  rowNames: namesOfRows,
  /** Given with a document that was made from others. */
  relationshipId: text,
  divs: texts,
  tags: texts,
  files: fileRefs,
  attachments: list(sentAttachment),
  /** When others had last attached files to it, or deleted some, as far as its device knows. */
  attachedAt: text,
};

export const newForm = object({ templateId: text }, { ...optional, lastChange: moment, data: dataEntries });
export type SentForm = Static<typeof newForm>;

/** A changed document takes the place of the stored one, so it has to be whole. */
export const changedForm = object({ templateId: text, lastChange: moment, data: dataEntries }, optional);

/** What clients get with a document and send back, but the server alone decides. */
const decidedHere = new Set([
  ...["formId", "lockedBy", "editable", "permissible", "deletable", "permitted", "watching", "formGroupIds"],
  ...["templateName", "templateChange", "thumbnail", "tagInfo", "accessRestriction", "attachments"],
  ...["proposedNames", "partners", "sync", "hasTree", "hasTaskEvents", "children", "leaf", "sentAt"],
  ...["relationshipId", "overrules", "attachedAt"],
]);

/** The content of a document as a client sent it. */
export function contentFrom(sent: SentForm): FormContent {
  const now = new Date(clock.now()).toISOString();
  const members = Object.entries(withoutLocalFlags(sent)).filter(([member]) => !decidedHere.has(member));
  const { templateId, title = "", lastChange = now, sortDate = now } = sent;
  const { parentIds = [], divs = [], tags = [], data = [], files = [] } = sent;
  const rowNames = namesOfMarked(data) ?? (sent.rowNames && unpackRowNames(sent.rowNames));
  return {
    ...Object.fromEntries(members),
    ...{ templateId, title: cutTitle(title), lastChange, sortDate, parentIds, divs, tags, rowNames },
    data: data.filter((entry) => !isMark(entry)),
    files: files.map(withoutAddress),
  };
}

/** Addresses of files are made anew for everybody who reads the document. */
function withoutAddress({ url, ...file }: FileRef): FileRef {
  return file;
}
