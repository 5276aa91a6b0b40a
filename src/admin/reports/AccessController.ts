import { observable } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { Collection } from "../../base/records/Collection";
import { html } from "../../base/text/html";
import { naming } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { AccessModel } from "../../data/reports/AccessModel";
import { ResourceDetail } from "../../data/reports/ResourceDetail";
import { Roles } from "../../data/roles/Roles";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { BaseField } from "../../ui/fields/BaseField";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { RecordsController } from "../RecordsController";
import { accessColumns, MISSING } from "./accessColumns";

/** Administrators decide who may open which report. Every change of a row that names a report is sent at once. */
export class AccessController extends RecordsController<AccessModel> {
  readonly #resources = new Collection(ResourceDetail, {
    storage: ResourceDetail.storage(),
    until: this.ended,
  });
  readonly #rows = new Collection(AccessModel, { storage: AccessModel.storage(), writesAtOnce: true });
  readonly grid = new RecordGrid({
    source: this.#rows,
    columns: accessColumns(this.#resources),
    emptyText: "Nobody has been given access.",
  });
  @observable accessor storesLoaded = false;
  /** The company's workspace at the report service, as the server has it. Only service users get to see it. */
  @observable accessor workspaceId: string | undefined;
  readonly #isService = Boolean(Account.getUser()?.serviceLevel);
  #hasChanges = false;

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.#rows.events.on("update", (_row, _names, reason) => {
      if (reason === "commit") this.#hasChanges = true;
    });
    this.#rows.events.on("remove", () => {
      this.#hasChanges = true;
    });
    this.whenEnded(() => this.#renewUser().catch(reportFailure));
    void this.#load();
    if (this.#isService) this.#loadWorkspace().catch(reportFailure);
  }

  addAccess = () => this.grid.addEmpty();

  deleteAccess = () =>
    this.grid.deleteSelected(({ resourceId }) => {
      const name = this.#resources.find(resourceId)?.name || MISSING;
      return UI.confirmWarning("Delete Access", html`Are you sure you want to delete <b>"${name}"</b>?`);
    });

  manageResources = async (origin: Element) => {
    let hasChanged = false;
    const onResourceChange = () => {
      hasChanged = true;
      this.#hasChanges = true;
    };
    await this.open("vexo-insightsfile", { origin, onResourceChange });
    if (hasChanged && !this.ended.aborted) await this.#load();
  };

  /** Sends what was typed, if it is a change. A refused id gives way to the one before. */
  async saveWorkspace(field: BaseField): Promise<void> {
    field.flush();
    const before = this.workspaceId;
    const workspaceId = String(field.getValue() ?? "").trim();
    if (workspaceId === before) return;
    this.workspaceId = workspaceId;
    try {
      const accepts = workspaceId ? naming("workspaceId") : undefined;
      await Request.put({ url: "ebi/workspace/", jsonData: { workspaceId }, accepts });
      UI.ghostMsg("Success.<br>Please reload the view.");
    } catch (error) {
      reportFailure(error);
      if (this.workspaceId === workspaceId) this.workspaceId = before;
    }
  }

  /** A service user keeps the window after a failure: a wrong workspace may be its cause. */
  async #load(): Promise<void> {
    const isLoaded = await this.attempt(async () => {
      await Promise.all([
        this.#resources.load(),
        UserProfiles.load(),
        Roles.load(),
        this.#rows.savedRecords(),
      ]);
      await this.#rows.load();
    });
    if (isLoaded) this.storesLoaded = true;
    else if (!this.#isService) this.end();
  }

  /** The tab of reports comes with the company's first file, and goes with the last. */
  async #renewUser(): Promise<void> {
    await this.#rows.savedRecords();
    if (this.#hasChanges && Account.isLoggedIn()) await Account.renew();
  }

  async #loadWorkspace(): Promise<void> {
    const { workspaceId } = await Request.get<{ workspaceId?: string }>("ebi/workspace/");
    this.workspaceId = workspaceId || "(none)";
  }
}
