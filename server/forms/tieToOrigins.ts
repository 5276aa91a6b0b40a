import { clock } from "../../src/base/dates/clock.ts";
import type { Descent, Standing } from "../records/Descent.ts";
import type { Form } from "../records/Form.ts";
import type { Store } from "../store/openStore.ts";
import type { FormAccess } from "./FormAccess.ts";

/** The present state of documents. Their versions can be a little ahead of the clock. */
export function standingOf(
  { formVersions }: Store,
  formIds: readonly string[],
  others: Omit<Standing, "upTo">,
): Standing {
  const times = formIds.map((formId) => Date.parse(formVersions.lastOrder("form", formId) ?? ""));
  return { ...others, upTo: new Date(Math.max(clock.now(), ...times.filter(Boolean))).toISOString() };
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
