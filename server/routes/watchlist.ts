/*
 * Serves each user's own rules for being told about documents. The routes come from
 * serveCollection, which is given the path, the body's shape, and the checks on owner and
 * template.
 */
import { sentRestrictor } from "../admin/sentRestrictor.ts";
import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { some, text } from "../http/schemas.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import { sharedTemplate } from "../templates/visibleTemplates.ts";

/** Each user's standing wishes to be told about documents. */
export function watchlistRoutes(app: Api, { store }: Server): void {
  serveCollection(app, store.watchlistRules, {
    path: "/watchlist/rules",
    body: some({ templateId: text, restrictor: sentRestrictor }),
    hidden: ["userId"],
    concerns: (rule, caller) => rule.userId === caller.userId,
    // The caller's id is written last, so a userId in the body can't win, and concerns can rely on
    // it.
    beforeStoring(rule, caller) {
      if (!sharedTemplate(store, caller, rule.templateId ?? ""))
        throw new Refusal(400, "A rule needs a template.");
      return { ...rule, userId: caller.userId };
    },
  });
}
