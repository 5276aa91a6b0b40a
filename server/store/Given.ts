import { deflateRawSync, inflateRawSync } from "node:zlib";
import type { FieldMap } from "../contents/Making.ts";
import type { KnownPlaces } from "../contents/mergeForms.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { MergeRule } from "../records/Template.ts";
import type { Store } from "./openStore.ts";

/** What the server has last put into a document, unpacked. */
export interface Given extends FormContent, KnownPlaces {
  /** The data keys that weren't given to its maker. Nothing where the documents that it is to replace can't give way to it. */
  withheld?: string[];
  /** Where the fields of those documents lie in it. */
  fieldMap?: FieldMap;
  /** The rules that put its rows together, which they go by from then on. */
  rules?: MergeRule[];
}

/** A content as it is kept here: it can be long, and is seldom read. */
export function packGiven(content: Given): string {
  return deflateRawSync(JSON.stringify(content), { level: 1 }).toString("base64");
}

/** What the server has last put into a document; nothing where an earlier server has made it. */
export function givenContent(store: Store, relationshipId: string): Given | undefined {
  const given = store.given.get(relationshipId);
  return given && unpackGiven(given.packed);
}

export function unpackGiven(packed: string): Given {
  return JSON.parse(inflateRawSync(Buffer.from(packed, "base64")).toString());
}
