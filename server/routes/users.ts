import type { Static } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import { mustHoldUser } from "../admin/mustHold.ts";
import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { flag, some, takes, text, texts } from "../http/schemas.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import { mustKnowIds } from "../session/mustKnowIds.ts";
import { sendPasswordLink } from "../session/sendPasswordLink.ts";
import { endSessionsOf } from "../session/sessions.ts";
import type { Item } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";
import { sentLevels, type User } from "../store/records.ts";

const sentUser = some({
  ...sentLevels,
  userName: text,
  name: text,
  email: text,
  roles: texts,
  userRoleIds: texts,
  divs: texts,
  del: flag,
  isReadOnly: flag,
  usesAD: flag,
});

/** The tenant's users, as their administrators see them. */
export function userRoutes(app: Api, server: Server): void {
  const { store } = server;

  app.get("/users", async ({ caller, query }) => {
    caller.mustHave("UserAdmin");
    return store.users
      .where((user) => user.tenantId === caller.tenantId && (query.incldel === "true" || !user.del))
      .map(shown);
  });

  app.post("/users", takes(sentUser), async ({ caller, body }) => {
    const user = save(caller, body);
    if (!user.usesAD) await sendPasswordLink(server, user);
    return shown(user);
  });

  app.put("/users/:userId", takes(sentUser), async ({ caller, body, params }) =>
    shown(save(caller, body, find(caller, params.userId))),
  );

  /** Their name stays on documents, so users are only marked as deleted and can come back. */
  app.delete("/users/:userId", async ({ caller, params }) => {
    save(caller, { del: true }, find(caller, params.userId));
    return {};
  });

  function find(caller: Caller, userId: string): User {
    caller.mustHave("UserAdmin");
    const user = store.users.get(userId);
    if (user?.tenantId !== caller.tenantId || !user)
      throw new Refusal(404, "This user doesn't exist any more.");
    return user;
  }

  function save(caller: Caller, body: Static<typeof sentUser>, old?: User): User {
    caller.mustHave("UserAdmin");
    const sent = withDefaults({ ...old, ...withoutLocalFlags(body) }, blankUser);
    const userName = sent.userName || sent.email;
    const email = sent.email || userName;
    const namesake = store.users.find((user) => user.userName.toLowerCase() === userName.toLowerCase());
    if (!userName) throw new Refusal(400, "A user needs an e-mail address.");
    if (namesake && namesake.userId !== old?.userId)
      throw new Refusal(409, "This sign-in name is taken already.");
    mustKnowIds(store, caller, body, old);
    const user: User = {
      ...sent,
      userName,
      email,
      userId: old?.userId ?? newId(),
      tenantId: caller.tenantId,
      otherTenantIds: old?.otherTenantIds ?? [],
      serviceLevel: old?.serviceLevel,
      lastLogin: old?.lastLogin,
      updatedAt: new Date(clock.now()).toISOString(),
    };
    mustHoldUser(store, caller, user, old);
    if (user.del) endSessionsOf(store, user.userId);
    if (user.email !== old?.email) store.passwordResets.remove(user.userId);
    return store.users.put(user);
  }
}

const blankUser = {
  userName: "",
  name: "",
  email: "",
  roles: [] as string[],
  userRoleIds: [] as string[],
  divs: [] as string[],
  del: false,
};

function shown({ tenantId, otherTenantIds, serviceLevel, ...user }: User): Item {
  return user;
}
