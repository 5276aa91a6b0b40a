/*
 * Serves the store's roles at /account/role through serveCollection and hooks its own checks into
 * storing and removing. Both hooks hand the role to updateCopies, and the ids that come back go to
 * forget, which drops what other records hold under them. The checks that follow a change rely on
 * their refusal to undo it.
 */
import { mustHoldRole } from "../admin/mustHold.ts";
import { mustNameFields } from "../admin/mustNameFields.ts";
import { forgetPeople, mustBeDispensable, mustBeDispensableAtPartners } from "../admin/references.ts";
import { sentRestrictor } from "../admin/sentRestrictor.ts";
import { withPresentNames } from "../admin/tagsInFilters.ts";
import { flag, some, text, texts } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import type { Server } from "../http/Server.ts";
import { sentLevels } from "../records/records.ts";
import { closeSettings } from "../templates/closeSettings.ts";
import { mustBeOwn, updateCopies } from "../templates/handedOn.ts";
import { serveCollection } from "./serveCollection.ts";

const sentRole = some({
  ...sentLevels,
  name: text,
  divs: texts,
  templateIds: texts,
  restrictor: sentRestrictor,
  syncInject: flag,
});

/** The company's own roles, which give rights to documents. */
export function roleRoutes(app: Api, { store }: Server): void {
  serveCollection(app, store.roles, {
    path: "/account/role",
    body: sentRole,
    writers: ["UserAdmin"],
    defaults: { name: "", divs: [], templateIds: [] },
    beforeStoring(role, caller, stored) {
      // A change is judged by the stored role, so what the client sends can't alter the outcome; a
      // new role has only itself to show.
      mustBeOwn(stored ?? role);
      mustHoldRole(store, caller, role, stored);
      mustNameFields(store, caller, role, stored);
      const restrictor = withPresentNames(store, caller.tenant, role);
      const own = { ...role, restrictor, syncInjectOriginId: undefined };
      const withdrawn = updateCopies(store, own);
      if (withdrawn.length) mustBeDispensableAtPartners(store, caller, role.roleId); // its refusal undoes the change
      forget(withdrawn);
      return own;
    },
    afterRemoving(role, caller) {
      mustBeDispensable(store, caller, role.roleId); // its refusal undoes the deletion
      // Syncing is switched off in what updateCopies gets, as a removed role can't be handed on
      // any longer.
      forget([role.roleId, ...updateCopies(store, { ...role, syncInject: false })]);
    },
  });

  function forget(roleIds: string[]): void {
    for (const roleId of roleIds) {
      forgetPeople(store, roleId);
      closeSettings(store, roleId);
    }
  }
}
