/*
 * Keeps the tree of partners, the grid that shows it and the inputs of the details panel. A click
 * or Enter leads to showDetails, which builds those inputs; their save callback leads to #save,
 * which writes to the server, then updates the record in the tree and closes the panel. Reloads go
 * through #loadTree, which repeats the last parameters unless it is given others.
 */
import { actionBound, observableRef } from "mobx";
import { TreeCollection } from "../../base/records/TreeCollection";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { Config } from "../../core/settings/Config";
import { ManagePartner } from "../../data/partners/ManagePartner";
import type { Named } from "../../ui/grid/columns/Names";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { saveFile } from "../../ui/saveFile";
import { type AnyController, ViewController } from "../../ui/screens";
import type { DetailsInputs } from "./Details";
import { partnerColumns } from "./partnerColumns";

/** The company's partners and theirs, as a tree. */
export class PartnersController extends ViewController {
  readonly partnerTree = new TreeCollection(ManagePartner, { storage: ManagePartner.storage() });
  readonly grid = new RecordGrid({
    source: this.partnerTree,
    columns: partnerColumns(this.partnerTree),
    readOnly: true,
    trackOver: true,
    emptyText: "No partners found.",
    rowClass: (partner) => (partner.active ? undefined : "grid-row-disabled"),
    searchIn: (partner) => [partner.name, partner.shortName, partner.codeName],
    searchesIds: true,
  });
  /** What the details panel shows, while it is open. */
  @observableRef accessor details: DetailsInputs | undefined;
  #chatPermissions: readonly Named[] = [];
  /** A save has failed: the server may have carried it out all the same, also when its user gives it up. */
  #isUncertain = false;

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    const { grid } = this;
    grid.events.on("click", ({ record, part }) => {
      // The opener is left out, so that unfolding a row doesn't open its panel as well.
      if (part !== "opener") this.showDetails(record);
    });
    grid.events.on("key", ({ key }) => {
      if (key === "Enter") this.showDetails(grid.focus.record);
    });
    void this.loadOrClose(
      () => this.#loadTree(),
      () => this.#loadChatPermissions(),
    );
  }

  /** Without a partner, or for the company's own row, the panel goes. */
  @actionBound
  showDetails(partner?: ManagePartner): void {
    // After a failed save the tree may differ from the server, so moving to another partner or
    // closing the panel reloads it. Choosing the same partner again doesn't, which leaves the
    // panel and its draft in place for another try.
    if (this.#isUncertain && partner !== this.details?.partner) void this.attempt(() => this.#loadTree());
    if (!partner || partner === this.partnerTree.records[0]) this.details = undefined;
    else if (partner !== this.details?.partner)
      this.details = {
        partner,
        labels: this.#labels(),
        chatPermissions: this.#chatPermissions,
        // The callback holds on to the record in the tree, because what the panel passes back is
        // its own copy.
        save: (changed) => this.#save(partner, changed),
        hide: () => this.showDetails(),
      };
  }

  /**
   * The tree is loaded again only if the window returns an invitation, which it does once the
   * server has accepted one.
   */
  invite = async () => {
    if (await this.open("vexo-invite-partner", {})) await this.attempt(() => this.#loadTree());
  };

  /**
   * The column starts hidden and is revealed only after the detailed load has succeeded, so a
   * failure doesn't bring up an empty column.
   */
  loadFirstUploads = async () => {
    if (await this.attempt(() => this.#loadTree({ detailed: true })))
      this.grid.columns.find("firstUploadAt")?.change({ hidden: false });
  };

  downloadTransactions = () => saveFile(`${Config.apiUrl}partner/billing/transactions`);

  /** The mask covers the whole window: no other partner can be chosen before the answer has come. */
  async #save(partner: ManagePartner, changed: ManagePartner): Promise<void> {
    const put = async () => {
      // The server comes first: if the update throws, the next line is skipped and the tree keeps
      // showing the old notes.
      await Account.whileSignedIn({}, () => ManagePartner.notes().update(changed));
      partner.load(changed.toStored());
    };
    // Set before showDetails reads it: after a success it is false, so closing the panel causes no
    // reload. After a failure the panel stays open with the draft.
    this.#isUncertain = !(await this.attempt(put, this.savingText));
    if (!this.#isUncertain) this.showDetails();
  }

  async #loadTree(params = this.partnerTree.lastParams): Promise<void> {
    await this.partnerTree.load({ params });
    // Reached only when the load hasn't thrown. If it has, the flag stays set, and the next move
    // to another partner tries again.
    this.#isUncertain = false;
    const [own] = this.partnerTree.records;
    if (own) this.grid.rows.open(own);
  }

  async #loadChatPermissions(): Promise<void> {
    const url = "partner/options/chat/permissions";
    this.#chatPermissions = await Request.get<Named[]>({ url, accepts: Array.isArray });
  }

  /**
   * Upper-cased as in the panel's setLabels, so that suggestions match what is stored: "eu" at one
   * partner and "EU" at another give a single entry.
   */
  #labels(): string[] {
    const labels = this.partnerTree.nodes.flatMap((node) => node.labels.map((label) => label.toUpperCase()));
    return [...new Set(labels)].sort();
  }
}
