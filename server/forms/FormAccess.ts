import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Arrival, Form, Grant } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Level, Right, Role } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { describeUser } from "../session/describeUser.ts";
import { callerIn } from "../session/requireSession.ts";
import { rolesOf } from "../session/rolesOf.ts";
import { SESSION_LENGTH } from "../session/sessions.ts";
import { companiesOf } from "../store/FormTable.ts";
import { inPortions } from "../store/inPortions.ts";
import { judgedContent } from "../store/judgedContent.ts";
import { meetsConditions, tagsIn } from "../store/meetsConditions.ts";
import type { Store } from "../store/openStore.ts";
import { cutOffFrom, partnershipsOf } from "../store/partnerNotes.ts";
import { RestrictedValues } from "../store/RestrictedValues.ts";
import { restrictionFor } from "../store/restrictionFor.ts";
import { allOf, anyOf, not, type Sql } from "../store/sql.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { maySet } from "../templates/authorizedTags.ts";
import { dividersOf, reaches } from "../templates/dividers.ts";
import { FormSelection } from "./FormSelection.ts";
import { secretKeys } from "./secretKeys.ts";

/** A document, as far as rights depend on it without its values. */
type Placed = Pick<Form, "tenantId" | "ownerId" | "grants"> & {
  content: Pick<FormContent, "templateId" | "divs">;
};

/** Which documents a caller may see, and what may be done with them. */
export class FormAccess {
  readonly #roles: Role[];
  /** Companies whose connection with the caller's is interrupted. */
  readonly #cutOff: string[];

  constructor(
    readonly store: Store,
    readonly caller: Caller,
  ) {
    this.#cutOff = cutOffFrom(store, caller.tenantId);
    this.#roles = rolesOf(store, caller);
  }

  /** The documents that the caller may see and that meet the conditions. */
  select(...conditions: (Sql | undefined)[]): FormSelection {
    const { forms } = this.store;
    const where = [
      this.#cutOff.length ? not(forms.has("tenant", this.#cutOff)) : undefined,
      this.caller.has() ? undefined : this.#isVisible(),
      ...conditions,
    ];
    return new FormSelection(
      forms,
      this.caller.tenantId,
      where.filter((condition) => condition !== undefined),
    );
  }

  /** Yields, in portions, what is made of documents that were just found, if they are still there and visible. */
  readInPortions<R>(formIds: readonly string[], make: (form: Form) => R[]): AsyncGenerator<R[]> {
    return inPortions(this.store, formIds, (formId) => {
      const form = this.store.forms.get(formId);
      return form && this.may("view", form) ? make(form) : [];
    });
  }

  /** The document, if the caller has this right to it; otherwise the request ends. */
  get(formId: string, right: Right = "view"): Form {
    return this.checked(this.store.forms.get(formId), right);
  }

  /** The same for a document that has been read, or is missing. */
  checked(form: Form | undefined, right: Right): Form {
    if (!form || !this.may("view", form))
      throw new Refusal(404, "This document has been deleted, or is no longer shared with you.");
    if (!this.may(right, form)) throw new Refusal(403, "You have no right to do this with the document.");
    if (right === "edit") this.#mustLackTags(this.#lockingTags(form));
    return form;
  }

  may(right: Right, form: Form): boolean {
    return (
      this.companyMay(right, form) && this.#userMay(right, form, (role) => this.#meets(role, form, right))
    );
  }

  /** Whether the caller can create documents of a template. What roles ask of their values is judged when they come. */
  mayCreateFrom({ templateId }: Template): boolean {
    const { tenantId } = this.caller;
    return this.#userMay("create", { tenantId, grants: [], content: { templateId, divs: [] } }, () => true);
  }

  /** A copy may finish what it was allowed to begin: also with the right to create only. */
  mayWriteAgain(form: Form, { takenAt, isOrigin }: Arrival): boolean {
    const taken = { lockedBy: this.caller.userId, takenAt };
    return (
      this.may("edit", { ...form, ...taken }) ||
      (isOrigin === true && this.may("create", form) && this.companyMay("edit", form))
    );
  }

  isEditable(form: Form): boolean {
    return this.may("edit", form) && !this.isLockedByTag(form);
  }

  isLockedByTag(form: Form): boolean {
    return this.#lockingTags(form).length > 0;
  }

  /** Whoever may not remove a locking tag can't get rid of it with the document either. */
  mustUnlock(form: Form): void {
    const { store, caller } = this;
    this.#mustLackTags(this.#lockingTags(form).filter((tagId) => !maySet(store, caller, tagId)));
  }

  /** Whoever can't edit a document now learns who has it, or which tag locks it. */
  mustBeFree(form: Form): void {
    this.mustBeClosed(form, this.caller.userId);
    this.#mustLackTags(this.#lockingTags(form));
  }

  /** Ends the request while somebody is editing the document. @param exceptId who may go on with it */
  mustBeClosed({ lockedBy }: Form, exceptId?: string): void {
    const { store, caller } = this;
    if (!lockedBy || lockedBy === exceptId) return;
    const editor =
      lockedBy === caller.userId ? "you" : describeUser(store, caller, lockedBy, "somebody else");
    throw new Refusal(423, `This document is being edited by ${editor}.`);
  }

  /** What the caller's device gets of a document, or of one of its versions: also what only its formulas and rules read. */
  forDevice(form: Form, content = form.content): FormContent {
    return this.restrictionOf(form).conceal(content);
  }

  restrictionOf({ content }: Form): RestrictedValues {
    return this.restrictionUnder(content.templateId, content.tags);
  }

  /** What a document of this template with these tags keeps from the caller. */
  restrictionUnder(templateId: string, tags: string[]): RestrictedValues {
    const template = this.store.templates.get(templateId);
    return RestrictedValues.of(template, template && restrictionFor(template, this.caller, tags));
  }

  /**
   * The `timestamp` of the first version that the caller's company may read. Partners don't learn what was taken out
   * before they got the document; where it isn't known when that was, they get the latest version only.
   */
  firstVersion({ formId, tenantId, sharedFrom }: Form): string | undefined {
    const own = this.caller.tenantId;
    if (tenantId === own) return undefined;
    return this.store.formVersions.lastOrder("form", formId, { upTo: sharedFrom?.[own] });
  }

  /** Partners see what is shared with them. Of a document that goes back and forth, one side can edit it at a time. */
  companyMay(right: Right, { tenantId, link, shares }: Form): boolean {
    const own = this.caller.tenantId;
    if (tenantId === own) return right !== "edit" || !link || link.holderId === own;
    if (this.#cutOff.includes(tenantId)) return false;
    const share = shares.find((each) => each.tenantId === own);
    const isLinked = link?.partnerId === own;
    if (right === "view") return isLinked || share !== undefined;
    if (right === "edit") return (isLinked && link.holderId === own) || share?.locked === false;
    return right === "permit" && isLinked && link.holderId === own;
  }

  /** The ids without those of documents that the caller's company can't see. It reads none: there can be many large ones. */
  withoutWithheld(formIds: readonly string[]): string[] {
    return this.store.forms.withoutForeign(formIds, this.caller.tenantId, this.#cutOff);
  }

  /** Only imports give a document dividers of its own. The others have their template's, unless it is a partner's. */
  dividersOf({ content }: Pick<Placed, "content">): string[] {
    if (content.divs.length) return content.divs;
    const template = this.store.templates.get(content.templateId);
    return template?.tenantId === this.caller.tenantId ? template.divs : [];
  }

  /** What `may("view")` says, as a condition. */
  #isVisible(): Sql {
    const { forms } = this.store;
    const { user, userId } = this.caller;
    const covered = user.view
      ? [this.#hasLevel(user.view)]
      : this.#roles.map((role) => this.#isCoveredBy(role));
    const reached = dividersOf(user, this.#roles);
    const isForeign = not(forms.has("tenant", [user.tenantId]));
    const isReached = reached.length ? [anyOf([isForeign, ...this.#isInDividers(reached, true)])] : [];
    return anyOf([allOf([anyOf(covered), ...isReached]), forms.isGranted(userId, clock.now())]);
  }

  #hasLevel(level: Level | undefined): Sql {
    return level === "All" ? allOf([]) : this.store.forms.has("owner", ownersAt(level, this.caller.userId));
  }

  #isCoveredBy(role: Role): Sql {
    const { view, templateIds, divs, restrictor } = role;
    const { forms, tags, templates, lists } = this.store;
    const isInside = templateIds.length ? [forms.has("template", templateIds)] : this.#isInDividers(divs);
    const isCovered = allOf([this.#hasLevel(view), ...isInside]);
    if (!restrictor?.segments?.length) return isCovered;
    // A company has no documents of other templates than its own and its partners'.
    const partnerships = partnershipsOf(this.store, this.caller.tenantId);
    const secrets = templates
      .where(({ tenantId }) => partnerships.has(tenantId))
      .flatMap((template) => {
        const keys = secretKeys(role, template, this.caller);
        return keys ? [[template.templateId, keys] as const] : [];
      });
    const covered = templates.where((each) => !templateIds.length || templateIds.includes(each.templateId));
    const changes = [...covered, ...lists.all()].map(({ lastChange }) => lastChange);
    return forms.meets(this.caller.tenantId, isCovered, {
      restrictor,
      readerId: this.caller.tenantId,
      today: this.caller.today,
      tags: tagsIn(restrictor).length
        ? tags.all().map(({ tagId, name, tenantId, syncInject }) => ({ tagId, name, tenantId, syncInject }))
        : [],
      readingsChange: changes.sort().at(-1) ?? "",
      secretKeys: Object.fromEntries(secrets),
    });
  }

  /**
   * What lies in one of these dividers, itself or, having none, through its template. Nothing where there are none.
   * @param orInNone also what lies in no divider at all
   */
  #isInDividers(divs: string[], orInNone = false): Sql[] {
    const { forms, templates } = this.store;
    if (!divs.length) return [];
    const own = templates.where(({ tenantId }) => tenantId === this.caller.tenantId);
    const found = own.filter((template) =>
      orInNone ? !sharesDivider(template.divs, divs) : sharesDivider(divs, template.divs),
    );
    const ids = found.map(({ templateId }) => templateId);
    const inherits = orInNone ? not(forms.has("template", ids)) : forms.has("template", ids);
    return [anyOf([forms.has("divider", divs), allOf([forms.has("divider", [""]), inherits])])];
  }

  #mustLackTags([tagId]: string[]): void {
    if (tagId)
      throw new Refusal(423, `This document is locked by the tag "${this.store.tags.get(tagId)?.name}".`);
  }

  /** A partner's tag binds that partner alone: the owner couldn't remove it. */
  #lockingTags({ tenantId, content }: Form): string[] {
    return content.tags.filter((tagId) => {
      const tag = this.store.tags.get(tagId);
      return tag?.lockForm && [tenantId, this.caller.tenantId].includes(tag.tenantId);
    });
  }

  /** The user's own level goes before those of the roles, of which the highest counts. */
  #userMay(right: Right, form: Placed, isMet: (role: Role) => boolean): boolean {
    const { store, caller } = this;
    const { user, userId } = caller;
    if (caller.has()) return true;
    if (user.isReadOnly && right !== "view") return false;
    if (form.grants.some((grant) => grant.userId === userId && gives(grant, right))) return true;
    const divs = this.dividersOf(form);
    if (!reaches(store, caller, { tenantId: form.tenantId, divs })) return false;
    // Whoever makes a document that takes the place of another's has made it nevertheless.
    const { ownerId = "" } = right === "create" ? { ownerId: userId } : form;
    const covers = (level?: Level) => level === "All" || ownersAt(level, userId).includes(ownerId);
    const isInside = ({ templateIds, divs: own }: Role) =>
      templateIds.length ? templateIds.includes(form.content.templateId) : sharesDivider(own, divs);
    if (user[right]) return covers(user[right]);
    return this.#roles.some((role) => covers(role[right]) && isInside(role) && isMet(role));
  }

  /** Whether a document meets the conditions of a role. */
  #meets(role: Role, form: Form, right: Right): boolean {
    const { content } = form;
    const { store, caller } = this;
    if (!role.restrictor?.segments?.length) return true;
    const secrets = secretKeys(role, store.templates.get(content.templateId), caller);
    const tags = tagsOn(store, form, caller.tenantId);
    const judged = judgedContent(store, form);
    return this.#daysFor(right, form).some((today) =>
      meetsConditions(judged, role.restrictor, { today, tags, secrets }),
    );
  }

  /** What conditions call today: what was begun before midnight, maybe without a line, can be sent after it. */
  #daysFor(right: Right, { lockedBy, takenAt, content }: Form): string[] {
    const { caller } = this;
    const taken = lockedBy === caller.userId ? takenAt : undefined;
    const begun = Date.parse((right === "create" ? content.sortDate : taken) ?? "");
    const isRecent = begun > clock.now() - SESSION_LENGTH && begun < clock.now();
    return isRecent ? [caller.today, caller.dayOf(begun)] : [caller.today];
  }
}

/** The company for which a user may do something with a document; nothing where there is none. */
export function companyWhere(store: Store, userId: string, right: Right, form: Form): string | undefined {
  return companiesOf(form).find((tenantId) => {
    const caller = callerIn(store, { userId, tenantId });
    return caller && new FormAccess(store, caller).may(right, form);
  });
}

export function gives(grant: Grant, right: Right): boolean {
  const { view, edit, endCount } = grant;
  if (isOver(grant)) return false;
  // One-time editing is a right of its own.
  if (right === "edit") return typeof endCount === "number" ? endCount > 0 : edit;
  return right === "view" && view;
}

export function isOver({ endDate }: Grant): boolean {
  return Boolean(endDate && Date.parse(endDate) <= clock.now());
}

/** Whose documents a level below "All" covers; the empty text stands for nobody's. */
function ownersAt(level: Level | undefined, userId: string): string[] {
  if (level === "Own") return [userId];
  return level === "Ownerless" ? [""] : [];
}

function sharesDivider(divs: string[], others: string[]): boolean {
  return divs.length === 0 || divs.some((name) => others.includes(name));
}
