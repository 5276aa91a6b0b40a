/*
 * Loads the client's profile as soon as the controller is made and offers its first record for
 * editing. Saving validates the form, sends the collection and then closes.
 */
import { Collection } from "../../base/records/Collection";
import { ClientProfile } from "../../data/tenants/ClientProfile";
import { FieldForm } from "../../ui/fields/FieldForm";
import { type AnyController, ViewController } from "../../ui/screens";

/** Administrators change the company's name and country; customer service its features, too. */
export class AccountController extends ViewController {
  readonly form = new FieldForm();
  readonly #profiles = new Collection(ClientProfile, { storage: ClientProfile.storage() });

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    void this.loadOrClose(this.#profiles);
  }

  /**
   * Undefined until the load has brought a record.
   */
  get clientProfile(): ClientProfile | undefined {
    return this.#profiles.records[0];
  }

  save = async () => {
    // A form that fails validation sends nothing, and a falsy result of `attempt` leaves the
    // controller open.
    if (this.form.validate() && (await this.attempt(() => this.#profiles.saveAll()))) await this.close();
  };
}
