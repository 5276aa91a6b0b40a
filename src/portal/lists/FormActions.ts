import { reportFailure } from "../../base/events/reportFailure";
import { html, trusted } from "../../base/text/html";
import { app } from "../../core/app";
import type { ReportProgress } from "../../core/requests/Queue";
import { PATIENCE, withProgress } from "../../core/requests/withProgress";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { FormIO } from "../../data/remoteForms/FormIO";
import { findTemplate } from "../../data/templates/findTemplate";
import { UserService } from "../../data/users/UserService";
import { tellTagger } from "../../forms/tags/tellTagger";
import { stayingAt } from "../../forms/viewDocument";
import { phoneShell } from "../../platform/phoneShell";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { RowPart } from "./DocumentRow";

/** What the portal's lists offer on one document. Windows open over the host, and waiting masks it. */
export class FormActions {
  constructor(readonly host: AnyController) {}

  /** Handles a click on a pill or icon of a document's row. */
  async onRowBodyClick(form: AbstractForm, part: RowPart, target: HTMLElement): Promise<void> {
    const answers: Record<RowPart, () => unknown> = {
      tag: () => tellTagger(form, target.dataset.tagid ?? ""),
      partner: () =>
        UI.ghostMsg(
          html`Shared ${form.partners.some((partner) => partner.isOwner) ? "by" : "to"}:<br>${form.partnerNames}`,
        ),
      access: () => form instanceof FormIO && this.#tellUsers("Access given to", form.permitted),
      watching: () => UI.ghostMsg("Currently watching for updates."),
      attachments: () => (form instanceof FormIO || !phoneShell()) && this.showFormAttachments(form),
      formgroups: () => form instanceof FormIO && this.showFormGroups(form, target),
      chat: () => form instanceof FormIO && this.showFormChat(form),
      tasks: () => this.showTaskSummaryPanel(target, form),
      locked: () => form instanceof FormIO && this.#tellLock(form),
    };
    await answers[part]();
  }

  async showFormGroups(form: FormIO, animateTarget?: Element): Promise<void> {
    await this.host.open("vexo-formgroupselect", { form, animateTarget });
  }

  async showFormAttachments(form: AbstractForm): Promise<void> {
    const isAway = form instanceof FormIO && form.sync?.locked; // at a partner, who alone can change it
    await this.host.open("vexo-attachments", {
      form,
      fetchFromServer: form instanceof FormIO,
      readOnly: isAway,
    });
  }

  /** Returns the time of the version that the user chose to see, if any. */
  async showFormHistory(form: FormIO): Promise<string | undefined> {
    const template = findTemplate(form.templateId);
    if (template) return this.host.open("vexo-form-history", { form, template });
    UI.ghostMsg("Template not available.");
  }

  async showManageFormAccess(form: FormIO): Promise<void> {
    await this.host.open("vexo-form-manage-access", { form: [form] });
  }

  async showFormSharing(form: FormIO): Promise<void> {
    await this.host.open("vexo-form-sharing", { form });
  }

  showFormChat(form: FormIO): void {
    app.fire("openformchat", form);
  }

  async showTaskSummaryPanel(at: Element, { formId = "", title }: AbstractForm): Promise<void> {
    await this.host.open("vexo-task-summary", { at, formId, formTitle: title });
  }

  /** Sends a document back to the partner that it is exchanged with. */
  async syncBack(form: FormIO): Promise<void> {
    await FormService.sync(form);
    UI.ghostMsg(html`Successfully shared to ${form.sync?.name}`);
  }

  /** Stops watching those that are watched; where none is, watches them all. */
  async toggleWatchForm(...forms: FormIO[]): Promise<void> {
    const watched = forms.filter(({ watching }) => watching);
    const stops = watched.length > 0;
    await Promise.all((stops ? watched : forms).map((form) => FormService.watch(form, stops)));
    UI.ghostMsg(stops ? "Unwatched." : "Watching now...");
  }

  async copyFormUrl({ formId = "" }: AbstractForm): Promise<void> {
    // In the phone shell, the page's own address is of no use to others.
    const address = phoneShell() ? FormService.getFormLinkUrl(formId) : `${location.origin}?form=${formId}`;
    try {
      await navigator.clipboard.writeText(address);
      UI.ghostMsg("Link copied to clipboard.");
    } catch {
      await UI.alert(
        "Copy Link",
        html`The link could not be copied. Please copy it from here:<br>${address}`,
      );
    }
  }

  async unlockForm(form: FormIO): Promise<void> {
    if (Forms.findBy("formId", form.formId)) {
      app.fire("switchtab", "vexo-portal-localforms");
      return UI.alert("Document has been downloaded", "Upload or delete your changes first.");
    }
    const isOwn = form.lockedBy === this.host.inherited("currentUser")?.userId;
    if (!isOwn && !(await this.#mayUnlock(form))) return;
    await FormService.unlock(form, { everywhere: true });
    UI.ghostMsg("Document unlocked.");
  }

  /** Keeps a document as the source of a later `populateTo`. The system's clipboard has no part in it. */
  populateFrom(form: FormIO): void {
    this.host.setInherited("populateSourceForm", form);
    UI.ghostMsg("Copied to clipboard.");
  }

  /** Takes a document for editing, and opens it with the data of another one pasted in. What is typed meanwhile is meant for it. */
  async populateTo(target: FormIO, sourceId: string): Promise<void> {
    const isStillThere = stayingAt(this.host);
    const paste = async (progress: ReportProgress, isCancelled: () => boolean) => {
      const source = await FormService.getView(sourceId, undefined, target.formId);
      if (!isStillThere()) return;
      const [download] = await FormService.download([target], progress, isCancelled);
      if (download?.status !== "fulfilled") return undefined;
      return populateOrGiveBack(source, download.value, progress);
    };
    try {
      await this.host.underMask(async () => {
        const populated = await withProgress(this.host, paste, PATIENCE);
        if (populated) app.fire("opensavedform", populated, { defaultSelectIncomingData: true });
      });
    } finally {
      this.host.setInherited("populateSourceForm", undefined);
    }
  }

  async #mayUnlock({ lockedBy = "" }: FormIO): Promise<boolean> {
    const holder = await this.host.underMask(() => UserService.getInfo(lockedBy));
    return UI.confirm(
      "Unlock document?",
      html`Currently used by <b>${trusted(holder)}</b><br>It is recommended that you contact the user first!`,
    );
  }

  async #tellLock({ lockedBy, sync }: FormIO): Promise<void> {
    if (lockedBy) await this.#tellUsers("Locked by", lockedBy);
    else UI.ghostMsg(html`Controlled by<br>${sync?.name}`);
  }

  async #tellUsers(heading: string, userIds: string | readonly string[]): Promise<void> {
    UI.ghostMsg(html`${heading}<br>${trusted(await UserService.getInfo(userIds))}`);
  }
}

/** A copy that gets no data leaves the device again, and the lock goes with it. */
async function populateOrGiveBack(
  source: Form,
  copy: Form,
  progress: ReportProgress,
): Promise<Form | undefined> {
  const populated = await FormService.populate(source, copy, progress).catch(reportFailure);
  if (populated) return populated;
  await FormService.removeLocal(copy);
  await FormService.unlock(copy).catch(() => {
    void UI.alert(
      "Unlock failed",
      "Could not unlock uploaded document.<br>Please manually unlock it in the Portal.",
    );
  });
}
