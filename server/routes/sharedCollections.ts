import { mustHoldRole } from "../admin/mustHold.ts";
import type { Api } from "../http/Api.ts";
import { anything, flag, list, object, some, text, texts } from "../http/schemas.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import { groupsOf } from "../session/groupsOf.ts";
import { partnersOf } from "../session/profileOf.ts";
import { partnerNotes } from "../store/partnerNotes.ts";
import { sentLevels } from "../store/records.ts";

const sentTag = some({
  name: text,
  group: text,
  bgColor: text,
  icon: text,
  clearOnEdit: flag,
  clearOnSync: flag,
  lockForm: flag,
  authorizeAll: flag,
  divs: texts,
  templateIds: texts,
  userRoleIds: texts,
  authorizations: texts,
});

const condition = object({ k: text }, { v: anything, symbol: text, negate: flag });
const sentRole = some({
  ...sentLevels,
  name: text,
  divs: texts,
  templateIds: texts,
  restrictor: some({ segments: list(object({ data: list(condition) })) }),
});

/** Small collections that every part of the application reads. */
export function sharedCollectionRoutes(app: Api, { store }: Server): void {
  serveCollection(app, store.tags, {
    path: "/tag",
    body: sentTag,
    writers: ["WorkflowAdmin"],
    defaults: { name: "", divs: [], templateIds: [], userRoleIds: [], authorizations: [] },
    afterRemoving({ tagId }) {
      for (const form of store.forms.each("tag", tagId))
        store.forms.change(form, {
          content: { ...form.content, tags: form.content.tags.filter((each) => each !== tagId) },
        });
    },
  });

  serveCollection(app, store.roles, {
    path: "/account/role",
    body: sentRole,
    writers: ["UserAdmin"],
    defaults: { name: "", divs: [], templateIds: [] },
    beforeStoring(role, caller, stored) {
      mustHoldRole(store, caller, role, stored);
      return role;
    },
    afterRemoving({ roleId }) {
      for (const user of store.users.where(({ userRoleIds }) => userRoleIds.includes(roleId)))
        store.users.change(user, { userRoleIds: user.userRoleIds.filter((each) => each !== roleId) });
    },
  });

  serveCollection(app, store.taskEventTypes, {
    path: "/taskeventtype",
    body: some({ name: text }),
    writers: ["TaskAdmin"],
  });

  /** Documents of a partner's template carry the partner's types. */
  app.get("/attachmenttypes", async ({ caller, query }) => {
    const partner = partnersOf(caller.tenantId, store).find((each) => each.tenantId === query.tenantId);
    const ownerId = partner?.tenantId ?? caller.tenantId;
    return store.attachmentTypes
      .where((type) => type.tenantId === ownerId)
      .map(({ id, name, isDefault, customFields }) => ({ id, name, isDefault, customFields }));
  });

  app.get("/formGroups/currentUser", async ({ caller }) =>
    groupsOf(store, caller).map(({ formGroupId, name, description, templateIds }) => ({
      formGroupId,
      name,
      description,
      templateIds,
    })),
  );

  app.get("/account/link", async ({ caller }) =>
    partnersOf(caller.tenantId, store).map(({ tenantId, name, shortName }) => ({
      clientId: tenantId,
      shortName: partnerNotes(store, caller.tenantId, tenantId).shortName ?? shortName ?? name,
    })),
  );

  app.get("/users/profile", async ({ caller }) =>
    store.users
      .where((user) => user.tenantId === caller.tenantId && !user.del)
      .map(({ userId, email, name, title, photoUrl, userRoleIds }) => ({
        userId,
        email,
        name,
        title,
        photoUrl,
        userRoleIds,
      })),
  );
}
