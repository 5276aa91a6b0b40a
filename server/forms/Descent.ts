import { deflateRawSync, inflateRawSync } from "node:zlib";
import { clock } from "../../src/base/dates/clock.ts";
import type { RowNames } from "../../src/base/entries/rowNames.ts";
import type { FormContent } from "../contents/FormContent.ts";
import type { KnownPlaces } from "../contents/mergeForms.ts";
import type { Item } from "../store/Collection.ts";
import type { Store } from "../store/openStore.ts";
import type { Owned } from "../store/records.ts";
import type { MergeRule } from "../templates/Template.ts";
import type { Form } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { FieldMap } from "./successorKeys.ts";

/** How a document was made from others, which it may go on to follow. */
export interface Descent extends Owned {
  /** Goes along with a document that is finished on a device first. */
  relationshipId: string;
  /** Nothing until the document has arrived. */
  formId?: string;
  originIds: string[];
  /** The relation between the templates; without one, the origin's general settings count. */
  targetId?: string;
  /** What the document has of its origins now. */
  present: Standing;
}

/** What the server has last put into a document that was made from others. What differs from it is the document's own. */
export interface GivenContent extends Item {
  relationshipId: string;
  packed: string;
}

/** The same, unpacked. */
export interface Given extends FormContent, KnownPlaces {
  /** Whether the documents that it is to replace can give way to it. Earlier servers named no others. */
  givesWay?: boolean;
  /** The data keys that weren't given to its maker. Nothing where an earlier server has left out their values. */
  withheld?: string[];
  /** Where the fields of those documents lie in it. */
  fieldMap?: FieldMap;
  /** The rules that put its rows together, which they go by from then on. */
  rules?: MergeRule[];
}

/** A state of the origins, and how a document's rows are found there. */
export interface Standing {
  upTo: string;
  /** Path of the table row that the document is made from, with the names of rows: "items.k3f9a2x.". */
  pluck?: string;
  /**
   * The rows that the document calls after their places, as older pages and servers have made it. Nothing while that isn't
   * known.
   */
  unnamed?: RowNames;
}

/** The present state of documents. Their versions can be a little ahead of the clock. */
export function standingOf(
  { formVersions }: Store,
  formIds: readonly string[],
  rows: Omit<Standing, "upTo">,
): Standing {
  const times = formIds.map((formId) => Date.parse(formVersions.lastOrder("form", formId) ?? ""));
  return { ...rows, upTo: new Date(Math.max(clock.now(), ...times.filter(Boolean))).toISOString() };
}

/**
 * Notes what a document is being made from, under an id that is the same when the request comes again. What the last answer
 * says counts until the document has arrived: the others were lost.
 * @param given the content that it gets, packed
 */
export function noteOrigins(
  { store, caller }: FormAccess,
  relationshipId: string,
  { pluck, ...origins }: Pick<Descent, "originIds" | "targetId" | "formId"> & Pick<Standing, "pluck">,
  given: string,
): void {
  if (store.descents.get(relationshipId)?.formId) return;
  const present = standingOf(store, origins.originIds, { pluck, unnamed: {} });
  store.descents.put({ relationshipId, tenantId: caller.tenantId, ...origins, present });
  store.given.put({ relationshipId, packed: given });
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

/** Ties a new document to its origins. Neither a copy of it follows them, nor what comes from somebody who can't see them. */
export function tieToOrigins(
  access: FormAccess,
  { formId, content }: Form,
  relationshipId: string | undefined,
): void {
  const { descents, forms } = access.store;
  const descent = descents.get(relationshipId ?? "");
  if (!descent || descent.formId || descent.tenantId !== access.caller.tenantId) return;
  const isSeen = (id: string) => {
    const origin = forms.get(id);
    return origin !== undefined && access.may("view", origin);
  };
  const originIds = descent.originIds.every(isSeen) ? descent.originIds : [];
  const isNamed = Object.keys(content.rowNames ?? {}).length > 0;
  descents.change(descent, {
    formId,
    originIds,
    present: { ...descent.present, unnamed: isNamed ? {} : undefined },
  });
}
