/*
 * Draws the window in which a company's profile is edited. The controller loads the profile into a
 * collection, the fields are bound to that one record, and the record's `isChanged` decides
 * whether Save can be pressed. Saving validates the form, sends the collection, ends the
 * controller and then renews the account. Until the record has arrived, the form is drawn without
 * fields.
 */
import { reportFailure } from "../../base/events/reportFailure";
import { Collection } from "../../base/records/Collection";
import { Data } from "../../base/reference/Data";
import { Account } from "../../core/session/Account";
import { deployment } from "../../core/settings/deployment";
import { ClientProfile } from "../../data/tenants/ClientProfile";
import { Button } from "../../ui/buttons/Button";
import { Field, FormOfFields } from "../../ui/fields/Field";
import { FieldForm } from "../../ui/fields/FieldForm";
import { pageSize } from "../../ui/pageSize";
import { type AnyController, EditController, view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import "./account.css";

/**
 * Also the limit for narrow pages: at 640 the window keeps its width and its labels stand on the
 * left; at 639 it fills the screen and the labels of name and country move to the top.
 */
const WIDTH = 640;

/**
 * Label, property of the profile, tooltip. `as const` keeps the property names as literal types,
 * so that they can be bound to a `ClientProfile`. They also serve as React keys and so must differ
 * from each other.
 */
const features = [
  [
    "Chat",
    "enableChat",
    "Chat with colleagues and external partners, about general topics or specific documents.",
  ],
  ["Video Calls", "enableVideoCall", "Video calling inside your chats."],
  ["Data Views", "enableDataViews", "Custom data grids and cockpits."],
  ["Excel Templates", "enableExcelTemplates", "Export data into custom Excel templates."],
  ["Orvane", "enableKryl", "Product compliance guidance."],
  ["Task Management", "enableTaskManagement", "Create, assign and manage tasks for users."],
  ["Templates", "enableTemplates", "Create and edit templates."],
  ["Watchlist", "enableWatchlist", "Subscribe to notifications for documents."],
] as const;

/** Administrators change the company's name and country; customer service its features, too. */
class AccountController extends EditController {
  readonly form = new FieldForm();
  readonly #profiles = new Collection(ClientProfile, { storage: ClientProfile.storage() });

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    void this.loadOrClose(this.#profiles);
  }

  get clientProfile(): ClientProfile | undefined {
    return this.#profiles.records[0];
  }

  /**
   * The form is flushed first, because the answer is read from the record and not from the fields.
   * Without a loaded profile nothing counts as unsaved.
   */
  override hasUnsaved(): boolean {
    this.form.flush();
    return Boolean(this.clientProfile?.isChanged);
  }

  /**
   * The window ends only after the form is valid and the sending has succeeded; otherwise it stays
   * open with what was entered. The renewal isn't awaited, so a failure there is reported without
   * holding up the window.
   */
  save = async () => {
    const send = () => Account.whileSignedIn({}, () => this.#profiles.saveAll());
    if (!this.form.validate() || !(await this.attempt(send))) return;
    this.end();
    Account.renew().catch(reportFailure);
  };
}

/**
 * Save is disabled while the profile is loading, too, since `!undefined` is true.
 */
export default view(AccountController, (account: AccountController) => (
  <Window
    title="Account Settings"
    className="account-settings"
    width={WIDTH}
    fullScreen={pageSize.width < WIDTH}
    onClose={() => account.close()}
    submitsOnEnter
    buttons={
      <Button
        look="primary"
        disabled={!account.clientProfile?.isChanged || account.isBusy}
        onClick={account.save}
      >
        Save
      </Button>
    }
  >
    <FormOfFields value={account.form}>
      {account.clientProfile && fieldsOf(account.clientProfile, pageSize.width < WIDTH)}
    </FormOfFields>
  </Window>
));

function fieldsOf(profile: ClientProfile, isNarrow: boolean) {
  const labels = { labelAlign: isNarrow ? "top" : "left", labelWidth: 150 } as const;
  // No user, or a service level that is missing or 0, gives false: the switches then show their
  // state but can't be changed.
  const isService = Boolean(Account.getUser()?.serviceLevel);
  return (
    <>
      <Field type="textarea" label="Organization" bind={[profile, "name"]} allowBlank={false} {...labels} />
      <Field
        type="combo"
        label="Country"
        bind={[profile, "country"]}
        items={Data.countries}
        valueField="v"
        forceSelection
        {...labels}
      />
      <div className="account-features">
        <Field
          type="displayfield"
          label="Features"
          tooltip={`Contact ${deployment.supportEmail || "support"} to request features.`}
          labelAlign="left"
          labelWidth={150}
        />
        <div className="account-switches">
          {features.map(([label, name, tip]) => (
            <Field
              key={name}
              type="checkbox"
              boxLabel={label}
              tooltip={tip}
              bind={[profile, name]}
              disabled={!isService}
            />
          ))}
        </div>
      </div>
    </>
  );
}
