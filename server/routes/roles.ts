import { mustBeOwn, updateCopies } from "../admin/handedOn.ts";
import { mustHoldRole } from "../admin/mustHold.ts";
import {
  closeSettings,
  forgetPeople,
  mustBeDispensable,
  mustBeDispensableAtPartners,
} from "../admin/references.ts";
import { sentRestrictor } from "../admin/sentRestrictor.ts";
import { withPresentNames } from "../admin/tagsInFilters.ts";
import type { Api } from "../http/Api.ts";
import { flag, some, text, texts } from "../http/schemas.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import { sentLevels } from "../store/records.ts";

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
      mustBeOwn(stored ?? role);
      mustHoldRole(store, caller, role, stored);
      const restrictor = withPresentNames(store, caller.tenant, role);
      const own = { ...role, restrictor, syncInjectOriginId: undefined };
      const withdrawn = updateCopies(store, own);
      if (withdrawn.length) mustBeDispensableAtPartners(store, caller, role.roleId); // its refusal undoes the change
      forget(withdrawn);
      return own;
    },
    afterRemoving(role, caller) {
      mustBeDispensable(store, caller, role.roleId); // its refusal undoes the deletion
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
