import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { partnerNotes } from "../store/partnerNotes.ts";
import { restrictionFor, settingFor } from "../store/restrictionFor.ts";
import { FormAccess } from "./FormAccess.ts";

/** A template as it comes to a caller's device. Partners learn nothing of how the owner goes on with documents. */
export function viewTemplate(store: Store, caller: Caller, template: Template) {
  const {
    tenantId,
    partnerPlaces,
    lastUpload,
    formerSyncSettings,
    formerKeys,
    goneFields,
    isNewer,
    ...shown
  } = template;
  const view = { ...shown, ...templateState(store, caller, template) };
  if (tenantId === caller.tenantId) return view;

  return {
    ...view,
    syncFrom: partnerAs(store, caller, tenantId),
    mergeSettings: {},
    mergeTemplates: [],
    syncSettings: [],
  };
}

/** How the caller's company names the one whose template it uses; nothing for its own. */
export function partnerAs(store: Store, caller: Caller, tenantId: string) {
  if (tenantId === caller.tenantId) return undefined;
  const owner = store.tenants.get(tenantId);
  const { shortName = owner?.shortName, codeName } = partnerNotes(store, caller.tenantId, tenantId);
  return { clientId: tenantId, name: owner?.name, shortName, codeName };
}

/** What can change without an upload, and isn't the same for all callers. It is there without reading all of a template. */
export function templateState(store: Store, caller: Caller, template: Template) {
  const { tenantId, group, index, published, hidden, lockedBy, partnerPlaces, attachments } = template;
  const accessRestriction = restrictionFor(template, caller);
  const hasRight = new FormAccess(store, caller).mayCreateFrom(template);
  const state = { group, index, published, hidden, accessRestriction, attachments };
  if (tenantId === caller.tenantId) return { ...state, readOnly: !hasRight, lockedBy };

  const mayCreate = hasRight && settingFor(template, caller.tenant)?.published === true;
  const place = partnerPlaces?.[caller.tenantId];
  return { ...state, ...place, hidden: hidden || !mayCreate, readOnly: !mayCreate, lockedBy: undefined };
}
