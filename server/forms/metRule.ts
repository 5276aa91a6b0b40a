import { Refusal } from "../base/Refusal.ts";
import type { Form } from "../records/Form.ts";
import type { WatchlistRule } from "../records/records.ts";
import { callerIn } from "../session/requireSession.ts";
import { transactAnew } from "../store/findAside.ts";
import { judgedContent } from "../store/judgedContent.ts";
import { meetsConditions } from "../store/meetsConditions.ts";
import type { Store } from "../store/openStore.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { askThread } from "./askThread.ts";
import { FormAccess } from "./FormAccess.ts";

/** In milliseconds, for all rules of one user. */
const LONGEST_WORK = 10_000;

interface Question {
  formId: string;
  userId: string;
}

/** Whether a document meets a rule, which goes by what its user may see. */
export function isMet(store: Store, { userId, tenantId, restrictor }: WatchlistRule, form: Form): boolean {
  const caller = callerIn(store, { userId, tenantId });
  if (!caller?.tenant.features.watchlist) return false;
  const access = new FormAccess(store, caller);
  if (!access.may("view", form)) return false;
  const content = access.restrictionOf(form).readable(judgedContent(store, form));
  const tags = tagsOn(store, form, tenantId);
  return meetsConditions(content, restrictor, { today: caller.today, tags, areWishes: true });
}

/** Has a thread look through a long document, and does something with the first rule of a user that it meets. */
export async function withMetRule(
  access: FormAccess,
  question: Question,
  work: (rule: WatchlistRule) => void,
): Promise<void> {
  const { store } = access;
  try {
    await transactAnew(store, () => {
      const rule = askThread(access, metRule, question, [question.formId], LONGEST_WORK);
      if (rule) work(rule);
    });
  } catch (error) {
    // Whoever has rules that take so long isn't told.
    if (!(error instanceof Refusal)) throw error;
  }
}

/** The same, in the thread. */
export function metRule({ store }: FormAccess, { formId, userId }: Question): WatchlistRule | undefined {
  const form = store.forms.get(formId);
  const rules = store.watchlistRules.by("user", userId);
  return (
    form && rules.find((rule) => rule.templateId === form.content.templateId && isMet(store, rule, form))
  );
}
