/*
 * Turns a stored template into what a caller's device gets, in one of two forms. The owning tenant
 * gets the template's own members with its access restriction. Another tenant gets its entry of
 * partnerPlaces on top, the owner's names, and blanks for the lock and the merge and sync
 * settings.
 */
import { FormAccess } from "../forms/FormAccess.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { partnerNotes } from "../store/partnerNotes.ts";
import { restrictionFor, settingFor } from "./restrictionFor.ts";
import type { Template } from "./Template.ts";

/** A template as it comes to a caller's device. Partners learn nothing of how the owner goes on with documents. */
export function viewTemplate(store: Store, caller: Caller, template: Template) {
  // Whatever isn't taken out here goes out with shown, so a member that partners mustn't see has
  // to be blanked in the second return.
  const { tenantId, partnerPlaces, lastUpload, formerSyncSettings, ...shown } = template;
  const accessRestriction = restrictionFor(template, caller);
  const hasRight = new FormAccess(store, caller).mayCreateFrom(template);
  if (tenantId === caller.tenantId) return { ...shown, accessRestriction, readOnly: !hasRight };

  const owner = store.tenants.get(tenantId);
  const { shortName = owner?.shortName, codeName } = partnerNotes(store, caller.tenantId, tenantId);
  const mayCreate = hasRight && settingFor(template, caller.tenant)?.published === true;
  return {
    ...shown,
    ...partnerPlaces?.[caller.tenantId],
    accessRestriction,
    syncFrom: { clientId: tenantId, name: owner?.name, shortName, codeName },
    hidden: template.hidden || !mayCreate,
    readOnly: !mayCreate,
    lockedBy: undefined,
    mergeSettings: {},
    mergeTemplates: [],
    syncSettings: [],
  };
}
