/*
 * Finds whom to count as watching a document through stored rules. Cheap checks on template, user
 * and tenant come first; then an access is built for the rule's own user, and its conditions are
 * tested on the document as shown to that user.
 */
import { Caller } from "../session/Caller.ts";
import { tenantsOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import type { WatchlistRule } from "../store/records.ts";
import type { Form } from "./Form.ts";
import { FormAccess } from "./FormAccess.ts";
import { meetsConditions } from "./meetsConditions.ts";

/** Who watches a document by a rule, each user once. A rule goes by what its user may see. */
export function ruleWatchers(store: Store, form: Form): Pick<WatchlistRule, "userId" | "tenantId">[] {
  const rules = store.watchlistRules.where(({ templateId, userId, tenantId, restrictor }) => {
    const user = templateId === form.content.templateId ? store.users.get(userId) : undefined;
    if (!user || user.del) return false;
    const tenant = tenantsOf(user, store).find((each) => each.tenantId === tenantId);
    if (!tenant?.features.watchlist) return false;
    const access = new FormAccess(
      store,
      new Caller({ sessionId: "", userId, tenantId, expiry: 0 }, user, tenant),
    );
    return access.may("view", form) && meetsConditions(access.shown(form), restrictor);
  });
  // With several matching rules, the user's last one wins, so its tenantId is returned.
  return [...new Map(rules.map((rule) => [rule.userId, rule])).values()];
}
