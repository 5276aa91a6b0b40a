/*
 * Reads the grants of each selected document into a map by document and user, shows them merged as
 * rows, and on saving turns the changed rows into one request for each document and user. The map
 * holds what the server has confirmed: successful answers are written into it, and unclear ones
 * are undone by comparing with it. Saving confirms, sends, and offers a retry until nothing fails
 * or the user gives up; only then does the window end.
 */
import { runInAction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { ensureStoresLoaded } from "../../base/records/ensureStoresLoaded";
import { mayHaveArrived, naming, RequestError, type RequestOptions } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { formPath } from "../../data/documents/formPath";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { Roles } from "../../data/roles/Roles";
import { UserProfiles } from "../../data/users/UserProfiles";
import { nextTask } from "../../platform/inPortions";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { AccessMembers, describeMember } from "./AccessMembers";
import { accessGrid } from "./accessGrid";
import { type AccessChange, changesFor, type Grant, permittedUsers, takenBack } from "./grants";

export interface AccessInputs {
  form: readonly FormIO[];
}

/** Lets single users in to one or many documents. Nothing is sent before "Save and Close". */
export class AccessController extends ViewController<AccessInputs> {
  /**
   * The order of these fields matters: the rows, the grid and the map of grants are built from
   * this copy of the selection while the object is being constructed.
   */
  readonly forms = [...this.inputs.form];
  readonly members = new AccessMembers(this.forms);
  readonly grid = accessGrid(this.members);
  /**
   * Each document has an entry from the start, even if nobody has access to it. mergeGrants
   * compares a user's grants with the size of this map, so a missing entry would make partial
   * access look complete.
   */
  readonly #grants = new Map(this.forms.map(({ formId = "" }) => [formId, new Map<string, Grant>()]));
  /** What was sent last for each document and user, where no answer says whether the server has done it. */
  readonly #unanswered = new Map<string, AccessChange>();

  constructor(inputs: AccessInputs, parent?: AnyController) {
    super(inputs, parent);
    void this.#load();
  }

  override hasUnsaved(): boolean {
    // A cell still being edited is completed first, so that its value counts as a change.
    this.grid.editing.complete();
    return this.members.isModified;
  }

  override async mayClose(): Promise<boolean> {
    if (this.hasUnsaved() && !(await UI.confirmDiscard())) return false;
    // Needed even when no row is unsaved: a save cut short by a lost session can leave unanswered
    // changes behind.
    this.#takeBack();
    return true;
  }

  checkAll = async (): Promise<void> => {
    // Both false and undefined (mixed) lead to granting, which needs no question. Only when
    // everybody has access does the click revoke, after asking.
    if (!this.members.areAllGranted) return this.members.setAll(true);
    const { button } = await UI.messageBox({
      title: "Warning: You are about to remove access for all users",
      message: "Are you sure?",
      buttons: { cancel: "Cancel", yes: "Delete access for all" },
      closable: false,
    });
    if (button === "yes") this.members.setAll(false);
  };

  save = async (): Promise<void> => {
    if (!this.grid.editing.completeFirst()) return;
    const { button } = await UI.messageBox({
      title: "Confirm your changes",
      message: "Do you want to save your changes for all selected form(s)?",
      buttons: { cancel: "Cancel", yes: "Yes, confirm" },
      buttonCls: { yes: "primary" },
    });
    if (button !== "yes") return;
    // Worked out before the rows are handed over, and fixed from here on: a retry sends what
    // failed of this list and doesn't read the rows again.
    const changes = changesFor(this.members.records, this.#grants);
    for (const member of this.members.withUser) member.handOver(member.toGrant());
    let failed = await this.#send(changes);
    // Success and giving up both go on to the steps below. The return inside leaves the window
    // open and the unanswered changes recorded, to be taken back on closing.
    while (failed.length) {
      // Who hasn't signed in again finds the window as it was, with all that was entered.
      if (!Account.isLoggedIn() || !(await this.#hasNames())) return;
      if (!(await this.#offerRetry(failed))) break;
      failed = await this.#send(failed);
    }
    // After full success nothing is left to undo, since each fulfilled answer has removed its
    // entry.
    this.#takeBack();
    this.end();
    if (!failed.length) UI.ghostMsg("Access has been changed successfully");
  };

  async #load(): Promise<void> {
    // These are functions, not running requests, so that loadOrClose can start them along with the
    // two stores. The rows are shown only when all of it has succeeded, as they need names and
    // roles too.
    const reads = Array.from(this.#grants, ([formId, held]) => async () => {
      const url = formPath(formId, "authorizations", "");
      for (const grant of await Request.get<Grant[]>({ url, accepts: Array.isArray, signal: this.ended }))
        held.set(grant.userId, grant);
    });
    if (await this.loadOrClose(UserProfiles, Roles, ...reads)) this.members.show(this.#grants);
  }

  /** Returns the changes that have failed. */
  #send(changes: readonly AccessChange[]): Promise<AccessChange[]> {
    return this.underMask(async () => {
      // Outcomes are matched to changes by index here and below, so the order of both must stay
      // the same.
      const outcomes = await Request.batch(changes.map(requestFor));
      this.#note(changes.filter((_, index) => outcomes[index].status === "fulfilled"));
      for (const [index, change] of changes.entries()) this.#noteAnswer(change, outcomes[index]);
      await nextTask(); // drawing the documents anew and closing the window are long work each
      return changes.flatMap((change, index) => {
        const outcome = outcomes[index];
        return outcome.status === "rejected" ? nextAttempt(change, outcome.reason) : [];
      });
    }, this.savingText);
  }

  /**
   * A retry that is clearly refused leaves an earlier entry in place. If the first attempt timed
   * out and the second was rejected outright, the first may still have been carried out.
   */
  #noteAnswer(change: AccessChange, outcome: PromiseSettledResult<unknown>): void {
    const subject = `${change.formId} ${change.userId}`;
    if (outcome.status === "fulfilled") this.#unanswered.delete(subject);
    else if (mayHaveArrived(outcome.reason)) this.#unanswered.set(subject, change);
  }

  /** Whoever gives up what may have arrived would otherwise leave access behind that no window has shown. */
  #takeBack(): void {
    // A user missing from the confirmed grants is deleted again; one who is there gets the
    // confirmed grant back.
    const changes = [...this.#unanswered.values()].map((change) => takenBack(change, this.#grants));
    void Request.batch(changes.map(requestFor));
  }

  #note(done: readonly AccessChange[]): void {
    for (const { formId, userId, grant } of done) {
      if (grant) this.#grants.get(formId)?.set(userId, grant);
      else this.#grants.get(formId)?.delete(userId);
    }
    // The map is brought up to date above, so each changed document is loaded just once, however
    // many of its users changed.
    const changed = new Set(done.map(({ formId }) => formId));
    // One action for all documents lets observers react once, after the last of them.
    runInAction(() => {
      for (const form of this.forms) {
        const held = changed.has(form.formId ?? "") && this.#grants.get(form.formId ?? "");
        if (held) form.load({ permitted: permittedUsers(form.permitted, held) });
      }
    });
  }

  async #hasNames(): Promise<boolean> {
    try {
      await ensureStoresLoaded(UserProfiles); // the end of the session has emptied the list
      // The window may have ended while the names were loading; then no retry may be offered.
      return !this.ended.aborted;
    } catch (error) {
      reportFailure(error);
      return false;
    }
  }

  #offerRetry(failed: readonly AccessChange[]): Promise<boolean | undefined> {
    const titles = new Map(this.forms.map(({ formId, title }) => [formId, title]));
    const failures = failed.map((change) => ({
      user: describeMember(change),
      action: change.action,
      title: titles.get(change.formId),
    }));
    return this.open("vexo-access-errorlog", { failures });
  }
}

/** Access that somebody else has taken away meanwhile can't be changed any more, but given again. */
function nextAttempt(change: AccessChange, reason: unknown): AccessChange {
  // Only a change that carries a grant can become a creation. A deletion is returned as it was.
  const isGone = reason instanceof RequestError && reason.status === 404;
  if (!isGone || !change.grant) return change;
  return { ...change, action: "create", changedFrom: undefined };
}

/**
 * Creating and updating are the same PUT; the action only serves the list of failures.
 */
function requestFor({ formId, userId, grant, changedFrom }: AccessChange): RequestOptions {
  const url = formPath(formId, "authorizations", userId);
  return grant
    ? { method: "PUT", url, jsonData: { ...grant, changedFrom }, accepts: naming("userId") }
    : { method: "DELETE", url };
}
