import { partnersOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import type { Tenant } from "../store/records.ts";
import { settingFor } from "./restrictionFor.ts";
import type { Template } from "./Template.ts";

/** The partners that documents of a template can be shared with. */
export function syncTargets(store: Store, template: Template): Tenant[] {
  return partnersOf(template.tenantId, store).filter((partner) => settingFor(template, partner));
}
