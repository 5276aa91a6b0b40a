/*
 * Draws the window in which an e-mail is composed, on top of EmailController. The fields are bound
 * directly to the controller's mail and to the ticks of its attachment choices, so there is no
 * copy of the input here. Typed or pasted recipients are first cut into bare addresses and then
 * checked. The enclosing FormOfFields shares the controller's field form, which is how sending can
 * flush and validate them.
 */
import { email, emails } from "../../base/records/checks";
import { UserProfiles } from "../../data/users/UserProfiles";
import { phoneShell } from "../../platform/phoneShell";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { isMobile } from "../../ui/fields/device";
import { Field, FormOfFields } from "../../ui/fields/Field";
import { Glyph } from "../../ui/Glyph";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { type AttachmentChoice, EmailController } from "./EmailController";
import "./email.css";

/**
 * The Pages field needs at least two pages, as one leaves nothing to choose, while a single
 * translation is enough for the Language field. Both may stay empty, which is shown as "All" and
 * "Default". The send button is disabled while the controller is busy.
 */
export default view(EmailController, (composer) => {
  const { email, pages, languages, inputs } = composer;
  return (
    <Window
      title={inputs.title ?? "Compose Email"}
      className="email"
      width={768}
      height="100%"
      onClose={() => composer.close()}
      buttons={
        <Button look="primary" glyph="paper-plane" disabled={composer.isBusy} onClick={composer.send}>
          Send Email
        </Button>
      }
    >
      <FormOfFields value={composer.fields}>
        <Recipients composer={composer} label="To" field="to" />
        <Recipients composer={composer} label="Cc" field="cc" />
        <Field type="checkbox" label="Bcc" boxLabel={email.from} bind={[email, "bccself"]} />
        <Field type="textfield" label="Subject" width="100%" bind={[email, "subject"]} />
        {pages.length > 1 && (
          <Field
            type="tagfield"
            label="Pages"
            emptyText="All"
            width="100%"
            editable={!isMobile}
            forceSelection
            items={pages}
            valueField="itemId"
            displayField="name"
            bind={[email, "printRangePageIds"]}
          />
        )}
        {languages.length > 0 && (
          <Field
            type="combo"
            label="Language"
            emptyText="Default"
            width="100%"
            forceSelection
            openOnFocus
            items={languages}
            valueField="code"
            displayField="description"
            bind={[email, "language"]}
          />
        )}
        <Field
          type="textarea"
          label="Message"
          emptyText="Input Message"
          growMin={120}
          width="100%"
          bind={[email, "message"]}
        />
        <h3>Include Attachments</h3>
        {composer.attachmentChoices.map((choice) => (
          <Attachments key={choice.form.key} choice={choice} />
        ))}
      </FormOfFields>
    </Window>
  );
});

/** Mail programs copy names, too: `"Fine, Zoë" <zoe@x.example>; "max@x.example"`. */
function addressesIn(text: string): readonly string[] {
  const unquoted = text.replace(/"([^"]*)"(\s*<)?/g, (_, quoted, bracket) => bracket ?? quoted);
  // Splitting must follow the step above, or the comma in "Fine, Zoë" would cut the name in two.
  const parts = unquoted.split(/[,;]/);
  return parts.map((part) => /<([^<>]*)>/.exec(part)?.[1] ?? part);
}

interface RecipientsProps {
  composer: EmailController;
  label: string;
  /**
   * Names both the list of the mail that the field edits and the one that pickContact extends, so
   * the two can't drift apart.
   */
  field: "to" | "cc";
}

/**
 * Text that passes the `email` check becomes a tag of its own; other text can still be matched
 * with a user profile. The `emails` check covers the field's whole value. To is required, Cc may
 * be blank. To takes the focus except on mobile devices, and the contacts button depends on the
 * phone shell.
 */
function Recipients({ composer, label, field }: RecipientsProps) {
  return (
    <div className="email-recipients">
      <Field
        type="tagfield"
        label={label}
        width="100%"
        inputMode="email"
        autoFocus={field === "to" && !isMobile}
        allowBlank={field !== "to"}
        validator={emails}
        createNewOnEnter
        createNewOnBlur
        isOwnTag={(text) => !email(text)}
        splitTyped={addressesIn}
        autoSelect={false}
        filterPickList
        collapseOnSelect
        forceSelection={false}
        store={UserProfiles}
        valueField="email"
        displayField="description"
        bind={[composer.email, field]}
      />
      {phoneShell()?.contacts && (
        <IconButton
          glyph="address-book"
          label={`Contacts for ${label}`}
          onClick={() => composer.pickContact(field)}
        />
      )}
    </div>
  );
}

/**
 * The ticks go into `choice.ticked`, from which the controller collects the ids to send. The id is
 * the value and the name only the label, so two attachments of the same name stay distinct. A form
 * without attachments keeps its legend, with a note in place of the boxes.
 */
function Attachments({ choice }: { choice: AttachmentChoice }) {
  const { form, attachments } = choice;
  return (
    <fieldset className="email-attachments">
      <legend>
        <Glyph code="paperclip" /> {form.title}
        {!attachments.length && <span className="email-none"> (no attachments found)</span>}
      </legend>
      {attachments.length > 0 && (
        <Field
          type="checkboxgroup"
          columns={1}
          width="100%"
          items={attachments.map(({ name, attachmentId }) => ({ boxLabel: name, inputValue: attachmentId }))}
          bind={[choice, "ticked"]}
        />
      )}
    </fieldset>
  );
}
