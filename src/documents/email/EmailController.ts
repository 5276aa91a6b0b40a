/*
 * Composes an e-mail with prints of documents and passes the result to the `send` function of the
 * opener. The mail starts from the inputs, while the attachments of the forms are loaded beside
 * it. The window's fields write straight into the mail and the attachment choices. Sending flushes
 * and validates those fields, then gathers the data from both. The window ends only after a
 * successful send, so a failed one leaves everything in place for another try.
 */
import { observable, observableRef } from "mobx";
import { OPEN, restrictionLevel } from "../../base/templates/AccessRestriction";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { formPath } from "../../data/documents/formPath";
import { Email } from "../../data/emails/Email";
import { Languages } from "../../data/languages/Languages";
import type { FormIO } from "../../data/remoteForms/FormIO";
import type { Template } from "../../data/templates/Template";
import { UserProfiles } from "../../data/users/UserProfiles";
import { phoneShell } from "../../platform/phoneShell";
import { FieldForm } from "../../ui/fields/FieldForm";
import { type AnyController, EditController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { EmailData, EmailInputs } from "../screens";

interface Attachment {
  attachmentId: string;
  name: string;
  deletedAt?: string;
}

/** The attachments of one document, and which of them are to go along. */
export class AttachmentChoice {
  /**
   * Holds attachment ids. Assign a new array to change it: the reference is observed, not the
   * contents.
   */
  @observableRef accessor ticked: readonly string[] = [];

  constructor(
    readonly form: FormIO,
    readonly attachments: readonly Attachment[],
  ) {}
}

/** Composes an e-mail with prints of documents, and hands it to the opener's `send`. */
export class EmailController extends EditController<EmailInputs> {
  readonly fields = new FieldForm();
  readonly email: Email;
  /**
   * Page ids are offered for a single template only. With several templates the list is empty and
   * the window shows no page field.
   */
  readonly pages = this.inputs.templates.length === 1 ? printablePages(this.inputs.templates[0]) : [];
  /**
   * A language is offered as soon as one of the templates has a translation for it, even if the
   * others have none.
   */
  readonly languages = Languages.records.filter(({ code }) =>
    this.inputs.templates.some(({ translations }) => Object.hasOwn(translations, code)),
  );
  readonly attachmentChoices = observable.array<AttachmentChoice>([], { deep: false });

  constructor(inputs: EmailInputs, parent?: AnyController) {
    super(inputs, parent);
    const { from = Account.getUser()?.email, to = [], cc = [], subject, message, forms } = inputs;
    this.email = new Email({ from, to: [...to], cc: [...cc], subject, message });
    // Promise.all keeps the order of the forms, and one failed request fails the whole load.
    void this.loadOrClose(UserProfiles, async () =>
      this.attachmentChoices.replace(await Promise.all(forms.map(loadAttachments))),
    );
  }

  override hasUnsaved(): boolean {
    // Flushing comes first so that input still held by a field counts as a change.
    this.fields.flush();
    return this.email.isChanged;
  }

  async pickContact(field: "to" | "cc"): Promise<void> {
    const contact = await phoneShell()?.contacts?.pick();
    if (!contact) return;
    const addresses = (contact.emails ?? []).map(({ value }) => value);
    // The Set keeps the first of equal addresses: a, b plus b, c gives a, b, c.
    this.email.set({ [field]: [...new Set([...this.email[field], ...addresses])] });
    if (!addresses.length) UI.ghostMsg("No email address found.");
    else if (addresses.length > 1) UI.ghostMsg(`${addresses.length} email addresses found.`);
  }

  send = async (): Promise<void> => {
    if (this.isBusy) return;
    this.fields.flush();
    // The fields are validated even if the address turns out wrong, but the address message comes
    // first.
    const isRight = this.fields.validate();
    if (!this.email.isValid) return UI.ghostMsg("Invalid email address.");
    if (!isRight) return;
    // #sendData is read anew at each attempt, so a second try sends the ticks as they are then.
    if (!(await this.attempt(() => this.inputs.send(this.#sendData), "Sending..."))) return;
    this.end();
    UI.ghostMsg("Email will be sent.");
  };

  get #sendData(): EmailData {
    const { from, to, cc, bccself, subject, message, language, printRangePageIds } = this.email;
    // Without a sender address there is nobody to copy, even if the box is ticked.
    const bcc = bccself && from ? [from] : [];
    // A parent's attachment is listed with each of its children.
    const attachmentIds = [...new Set(this.attachmentChoices.flatMap(({ ticked }) => ticked))];
    return { from, to, cc, bcc, subject, message, language, printRangePageIds, attachmentIds };
  }
}

async function loadAttachments(form: FormIO): Promise<AttachmentChoice> {
  const url = formPath(form.formId, "attach", "");
  const attachments = await Request.get<Attachment[]>({ url, accepts: Array.isArray });
  return new AttachmentChoice(
    form,
    attachments.filter(({ deletedAt }) => !deletedAt),
  );
}

/**
 * Without a restriction all pages are listed, otherwise only those whose level is OPEN. A page
 * without a caption gets an empty name.
 */
function printablePages({ pages, accessRestriction }: Template): { itemId: string; name: string }[] {
  return pages
    .map(({ itemId = "", caption }) => ({ itemId, name: String(caption ?? "") }))
    .filter(({ itemId }) => !accessRestriction || restrictionLevel(accessRestriction, itemId) === OPEN);
}
