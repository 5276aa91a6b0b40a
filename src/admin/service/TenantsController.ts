/*
 * Loads the accounts that customer service looks after into an editable grid, and from there
 * creates accounts or switches the session to one of them. Loading starts in the constructor, and
 * an invitation among the inputs opens the creation window once the list is there. One collection
 * feeds the grid, the creation window and the reloads, and its last parameters decide whether a
 * reload is detailed again.
 */
import { Collection } from "../../base/records/Collection";
import { loaded } from "../../base/records/records";
import { html } from "../../base/text/html";
import { Account } from "../../core/session/Account";
import { mayEndOtherTabs } from "../../core/session/mayEndOtherTabs";
import { deployment } from "../../core/settings/deployment";
import { partnerLabel } from "../../data/partners/partnerLabel";
import { ServiceTenant } from "../../data/tenants/ServiceTenant";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { CellSelection } from "../../ui/grid/selection/CellSelection";
import { painted } from "../../ui/painted";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { RecordsController } from "../RecordsController";
import { readInvitation, type TenantData } from "../wizard/invitationLink";
import { detailColumns, tenantColumns } from "./tenantColumns";

export interface TenantsInputs {
  /** What an invitation link holds. */
  createAccount?: object;
}

/** Customer service looks after all accounts. Every change is sent at once. */
export class TenantsController extends RecordsController<ServiceTenant, TenantsInputs> {
  /**
   * Edits are written at once, so a write may still be on its way when a reload is asked for,
   * which #reload takes into account.
   */
  readonly tenants = new Collection(ServiceTenant, { storage: ServiceTenant.storage(), writesAtOnce: true });
  readonly grid: RecordGrid<ServiceTenant> = new RecordGrid({
    source: this.tenants,
    columns: tenantColumns,
    selection: new CellSelection({ rowSelect: true }),
    clicksToEdit: 2,
    hasClipboard: true,
    emptyText: "No accounts found.",
    searchIn: (tenant) => [tenant.name, tenant.shortName],
    searchesIds: true,
  });

  constructor(inputs: TenantsInputs, parent?: AnyController) {
    super(inputs, parent);
    void this.#start();
  }

  /**
   * A term that leaves a single row also selects it, which enables Go To without a click. With no
   * row or several, the selection isn't touched here.
   */
  search = (term: string) => {
    this.grid.search(term);
    const { records } = this.grid.rows;
    if (records.length === 1) this.grid.selection.select(records[0]);
  };

  /**
   * The columns change after the detailed records have arrived, so a failed load leaves the grid
   * as it was. They are set as a whole list, and pressing the button twice doesn't add them twice.
   */
  loadDetails = async () => {
    if (!(await this.attempt(() => this.#reload({ detailed: true })))) return;
    this.grid.setColumns([...tenantColumns, ...detailColumns]);
    await painted();
    // The new columns must be painted before the grid can scroll to the last one: with 20 shown,
    // that is index 19.
    this.grid.view?.scrollToColumn(this.grid.columns.shown.length - 1);
  };

  /**
   * The window gets two lists: the rows that the grid shows now, labelled by partnerLabel, and the
   * whole collection under plain names, in which an inviting company is found even if a search
   * hides it.
   */
  async createAccount(tenantData?: TenantData): Promise<void> {
    const listed = (tenants: readonly ServiceTenant[], nameOf = ({ name }: ServiceTenant) => name) =>
      tenants.map((tenant) => ({ clientId: tenant.clientId, name: nameOf(tenant) }));
    const created = await this.open("vexo-service-create-tenant", {
      tenantData,
      existingTenants: listed(this.grid.rows.records, partnerLabel),
      allTenants: listed(this.tenants.records),
    });
    // The server has this account already. Adding it to a collection that writes at once would
    // send it again, hence withoutWriting. The result is empty when an existing account was
    // connected.
    if (created) {
      const account = loaded(ServiceTenant, created);
      await this.tenants.withoutWriting(() => this.grid.add(account));
    } else if (tenantData) await this.attempt(() => this.#reload()); // one that was connected has taken another's place
  }

  /**
   * The id and the name are read before the first wait, so a selection that changes meanwhile has
   * no effect. The window ends after the session has switched, and stays when the login yields
   * nothing.
   */
  goTo = async () => {
    const { clientId, name } = this.grid.selected ?? {};
    if (!clientId || !(await mayEndOtherTabs())) return;
    await this.attempt(async () => {
      // An installation without Microsoft accounts goes on with the session that it has.
      if (!deployment.microsoftClientId) await Account.switch(clientId);
      else if (!(await Account.loginAD(clientId))) return;
      this.end();
      UI.ghostMsg(html`Switched to:<br><br>${name}`);
    });
  };

  /**
   * Pending edits are waited for first, otherwise the list could arrive with the values from
   * before them. Without an argument the last parameters are repeated, so a detailed list stays
   * detailed.
   */
  async #reload(params = this.tenants.lastParams): Promise<void> {
    await this.tenants.savedRecords();
    await this.tenants.load({ params });
  }

  /**
   * The login must come before the list, and the list before the invitation, since createAccount
   * hands the loaded accounts on.
   */
  async #start(): Promise<void> {
    const { createAccount } = this.inputs;
    const isLoaded = await this.loadOrClose(async () => {
      await Account.ensureLogin();
      await this.tenants.load();
    });
    if (isLoaded && createAccount) await this.createAccount(readInvitation(createAccount));
  }
}
