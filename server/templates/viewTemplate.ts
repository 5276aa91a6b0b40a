import { FormAccess } from "../forms/FormAccess.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { partnerNotes } from "../store/partnerNotes.ts";
import { restrictionFor, settingFor } from "./restrictionFor.ts";
import type { Template } from "./Template.ts";

/** A template as it comes to a caller's device. Partners learn nothing of how the owner goes on with documents. */
export function viewTemplate(
  store: Store,
  caller: Caller,
  { tenantId, partnerPlaces, lastUpload, formerSyncSettings, ...template }: Template,
) {
  const accessRestriction = restrictionFor({ tenantId, ...template }, caller);
  const hasRight = new FormAccess(store, caller).mayCreateFrom({ tenantId, ...template });
  if (tenantId === caller.tenantId) return { ...template, accessRestriction, readOnly: !hasRight };

  const owner = store.tenants.get(tenantId);
  const { shortName = owner?.shortName, codeName } = partnerNotes(store, caller.tenantId, tenantId);
  const mayCreate = hasRight && settingFor({ tenantId, ...template }, caller.tenant)?.published === true;
  return {
    ...template,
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
