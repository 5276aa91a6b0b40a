import { computed, observable, runInAction } from "mobx";
import { rivalsOf, standsInWay } from "../../base/templates/rivalTags";
import { compareTexts } from "../../base/text/compareTexts";
import { html } from "../../base/text/html";
import { RequestError } from "../../base/transfer/http";
import { app } from "../../core/app";
import { reasonIn } from "../../core/errors/errorMessage";
import { withProgress } from "../../core/requests/withProgress";
import { Account } from "../../core/session/Account";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { type TagInfo, tagInfoOf } from "../../data/documents/tagPills";
import { takeOver } from "../../data/documents/takeOver";
import { listedAs } from "../../data/remoteForms/FormsRemoteChildren";
import type { Tag } from "../../data/tags/Tag";
import { TagService } from "../../data/tags/TagService";
import { UI } from "../../ui/UI";
import { formController } from "../runtime/FormController";

/** What the server says of a document that was tagged. */
type TagsThen = Awaited<ReturnType<typeof FormService.tag>>;

/** Makes the change of one document, once all documents can be changed. */
type Step = () => void;

/** Why a document stays as it is. */
interface Refused {
  title?: string;
  reason: unknown;
}

/** More documents than these take a while: a window tells how far they are. */
const MANY = 20;
const MOST_NAMED = 10;

/** Puts tags on some documents and takes them off. */
export class MenuController {
  /** Those that the user may set, by group and name. */
  tags: readonly Tag[] = [];
  /** A tag is being set or removed. */
  @observable accessor isBusy = false;

  /** The documents can become fewer while the menu is open. */
  constructor(readonly formsNow: () => readonly AbstractForm[]) {}

  get forms(): readonly AbstractForm[] {
    return this.formsNow();
  }

  async load(): Promise<void> {
    const tags = await TagService.getAuthorizedTags(this.forms[0]?.templateId ?? "", this.counts.keys());
    this.tags = tags.sort(
      (a, b) => compareTexts(a.group ?? "", b.group ?? "") || compareTexts(a.name ?? "", b.name ?? ""),
    );
  }

  /** How many of the documents have each tag. */
  @computed get counts(): ReadonlyMap<string, number> {
    const counts = new Map<string, number>();
    for (const { tagInfo } of this.forms)
      for (const tagId of Object.keys(tagInfo)) counts.set(tagId, (counts.get(tagId) ?? 0) + 1);
    return counts;
  }

  /** Whether all documents have a tag, none, or some. */
  stateOf({ tagId = "" }: Tag): boolean | "mixed" {
    const count = this.counts.get(tagId) ?? 0;
    return count > 0 && count < this.forms.length ? "mixed" : count > 0;
  }

  /** Sets the tag on all documents that lack it, or removes it where all have it. The user can cancel what waits. */
  async turnOver(tag: Tag): Promise<void> {
    if (this.isBusy) return;
    const on = this.stateOf(tag) !== true;
    this.isBusy = true;
    try {
      const { forms } = this;
      const steps = await withProgress(undefined, (report, isCancelled) => {
        const isLong = forms.length > MANY;
        if (isLong) for (const _ of forms) report("+");
        return Promise.all(
          forms.map((form) => this.#tag(form, tag, on, isCancelled).finally(() => isLong && report("-"))),
        );
      });
      runInAction(() => {
        for (const step of steps) if (typeof step === "function") step();
      });
      const refused = steps.filter((step) => typeof step === "object");
      if (refused.length && forms.length > 1) tellOfRest(tag, on, refused, forms.length);
    } finally {
      this.isBusy = false;
    }
  }

  /** The refusal of a single document has been reported. */
  async #tag(
    form: AbstractForm,
    tag: Tag,
    on: boolean,
    isCancelled: () => boolean,
  ): Promise<Step | Refused | undefined> {
    const { tagId = "" } = tag;
    if (form instanceof Form && Forms.records.includes(form)) {
      if (tagId in form.tagInfo === on) return undefined;
      const mayRemove = (id: string) => this.tags.some((each) => each.tagId === id);
      const staying =
        on && rivalsIn(form, tag).find((rival) => !rival.clearOnEdit && !mayRemove(rival.tagId));
      if (!staying) return () => this.#updateLocal(form, tag, on);
      const reason = standsInWay(staying, tag);
      if (this.forms.length === 1) void UI.alert("Conflict", html`${reason}`);
      return { title: form.title, reason };
    }
    try {
      // Also where the tag seems to be as wanted: a colleague may have changed it since.
      const how = { isHeldBack: isCancelled, leftToCaller: this.forms.length > 1 };
      const answer = await FormService.tag(form, tagId, on, how);
      return () => this.#updateFromServer(form, answer);
    } catch (error) {
      if (!error) return undefined; // cancelled
      if (!(error instanceof RequestError)) throw error;
      if (error.status === 409) await showPresent(form);
      return { title: form.title, reason: reasonIn(error.response) || error.message };
    }
  }

  #updateLocal(form: Form, tag: Tag, on: boolean): void {
    const { tagId = "" } = tag;
    const rivals = on ? rivalsIn(form, tag) : [];
    const gone = new Set([tagId, ...rivals.map((rival) => rival.tagId)]);
    const tags = form.tags.filter((id) => !gone.has(id));
    const tagInfo = Object.fromEntries(Object.entries(form.tagInfo).filter(([id]) => !gone.has(id)));
    if (on) {
      tags.push(tagId);
      tagInfo[tagId] = { ...tagInfoOf(tag), taggedHereBy: Account.getUser()?.name };
    }
    form.set({ tags, tagInfo, dirty: true });
  }

  #updateFromServer(
    form: AbstractForm,
    { tagIds: tags, tagInfo: shown, editable = form.editable ?? false }: TagsThen,
  ): void {
    const infoFor = (tagId: string): TagInfo => {
      const known = this.tags.find((tag) => tag.tagId === tagId);
      return known ? tagInfoOf(known) : (form.tagInfo[tagId] ?? shown?.[tagId] ?? { name: tagId });
    };
    const tagInfo = Object.fromEntries(tags.map((tagId) => [tagId, infoFor(tagId)]));
    const values = { tags, tagInfo, editable };
    takeOver(form, values);
    for (const listed of listedAs(form.formId)) listed.load(values);
  }
}

function rivalsIn({ tagInfo }: AbstractForm, tag: Tag) {
  return rivalsOf(
    tag,
    Object.entries(tagInfo).map(([tagId, info]) => ({ ...info, tagId })),
  );
}

/** What a document is by now, where its reader has an earlier state of it. */
async function showPresent(form: AbstractForm): Promise<void> {
  const present = await FormService.getView(form.formId ?? "");
  if (formController.form === form) app.fire("openform", present);
}

function tellOfRest({ name }: Tag, on: boolean, refused: readonly Refused[], all: number): void {
  const change = on ? "was put on" : "was taken off";
  const others = refused.length - MOST_NAMED;
  const lines = [
    `"${name}" ${change} ${all - refused.length} of ${all} documents.`,
    ...refused.slice(0, MOST_NAMED).map(({ title, reason }) => `• ${title}: ${reason}`),
    others > 0 && `and ${others} more`,
  ];
  void UI.alert("Not All Documents Changed", html`${lines.filter(Boolean)}`);
}
