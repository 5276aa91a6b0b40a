import { action, observable, observableRef, reaction } from "mobx";
import { app } from "../core/app";
import { Info } from "../core/settings/Info";
import { startParameter } from "../core/settings/startParameter";
import type { AbstractForm } from "../data/documents/AbstractForm";
import { createForm } from "../data/documents/createForm";
import { FormService } from "../data/documents/FormService";
import { Forms } from "../data/documents/Forms";
import type { MergeResult } from "../data/documents/mergeForms";
import type { FormIO } from "../data/remoteForms/FormIO";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import type { Template } from "../data/templates/Template";
import "../forms/formEvents";
import { RowSelection } from "../ui/grid/selection/RowSelection";
import { openMenu } from "../ui/menus/openMenu";
import type { Anchor } from "../ui/panels/useAligned";
import { type AnyController, ViewController } from "../ui/screens";
import { deviceGrid, serverGrid, templateGrid } from "./grids";

export interface PortalInputs {
  /** The document that was just sent. */
  focusedForm?: AbstractForm;
  /** Documents that were just made from others: the portal goes on with them. */
  mergeResult?: MergeResult;
}
export type PortalTab = "templates" | "device" | "server";

/** Below this width only one list is shown at a time. */
const SMALL_SCREEN = 640;
const MOST_DOCUMENTS = 100;

/** The documents that the page was opened for, until the user wants to see others, too. */
let openedFor = startParameter("form")?.split(",");

/** On a small screen, who comes back from a document goes on where it was chosen. */
let lastTab: PortalTab = "templates";

/** Where a user finds templates and documents: what can be filled in, what lies on this device, what was sent. */
export class PortalController extends ViewController<PortalInputs> {
  readonly templates = templateGrid(() => this.isSignedIn);
  readonly device = deviceGrid();
  readonly server = serverGrid(() => this.isSignedIn);
  @observable accessor tab: PortalTab = lastTab === "device" && !Forms.records.length ? "templates" : lastTab;
  @observable accessor search = "";
  /** Only these documents of the server are listed. */
  @observableRef accessor onlyForms = openedFor;

  constructor(inputs: PortalInputs, parent?: AnyController) {
    super(inputs, parent);
    this.templates.events.on("click", ({ record, event }) => void (record && this.create(record, event)));
    this.device.events.on("click", ({ record }) => void (record && app.fire("opensavedform", record)));
    this.server.events.on("click", ({ record }) => void (record && this.read(record)));
    if (this.onlyForms || inputs.focusedForm) this.tab = "server";
    if (inputs.mergeResult) this.newFormAction(inputs.mergeResult);
    this.ended.addEventListener("abort", () => {
      lastTab = this.tab;
    });
    reaction(
      () => this.#hasServer,
      () => void this.reload(),
      { fireImmediately: true, signal: this.ended },
    );
  }

  get isSignedIn(): boolean {
    return Boolean(this.inherited("userIsLoggedIn"));
  }

  /** Makes a new document of a template. One of several sets of first values is chosen from a menu. */
  create(template: Template, at: Anchor): void {
    const open = (dataSet?: string) => {
      app.fire("opensavedform", createForm(template, dataSet));
      this.showTab("device"); // it stays there until it is sent
    };
    const names = template.defaultData.map(({ name }) => name);
    if (names.length < 2) open(names[0]);
    else void openMenu({ at, entries: names.map((name) => ({ text: name, run: () => open(name) })) });
  }

  /** Opens a document of the server to be read. */
  async read({ formId = "" }: FormIO): Promise<void> {
    await this.setLoading();
    try {
      app.fire("openform", await FormService.getView(formId));
    } finally {
      void this.setLoading(false);
    }
  }

  /** Lists the latest documents of the server that fit the search. */
  async reload(): Promise<void> {
    if (!this.#hasServer) return;
    await FormsRemote.load({ params: { search: this.search, limit: MOST_DOCUMENTS, form: this.onlyForms } });
    this.#markFocused();
  }

  @action
  find(text: string): void {
    this.search = text;
    void this.reload();
  }

  /** Lists other documents again, too. */
  @action
  showAll(): void {
    openedFor = undefined;
    this.onlyForms = undefined;
    void this.reload();
  }

  /** Goes on with documents that were just made from others. */
  @action
  newFormAction({ createRemote, isBatchCreate, form, forms }: MergeResult): void {
    if (createRemote) {
      this.onlyForms = forms.flatMap(({ formId }) => formId ?? []);
      this.tab = "server";
      void this.reload();
    } else if (isBatchCreate) this.tab = "device";
    else app.fire("opensavedform", form);
  }

  @action
  showTab(tab: PortalTab): void {
    this.tab = tab;
  }

  /** Lets all screens know how much room there is. */
  resized(width: number): void {
    this.setInherited("isMobileDevice", Info.device === "Phone" || /Android|iOS/.test(Info.os));
    this.setInherited("isSmallScreen", width < SMALL_SCREEN);
  }

  /** Without a line the list stays as it is, and comes up to date when the line is back. */
  get #hasServer(): boolean {
    return this.isSignedIn && this.inherited("isOnline") !== false;
  }

  #markFocused(): void {
    const sent = this.inputs.focusedForm && FormsRemote.find(this.inputs.focusedForm.formId ?? "");
    if (sent && this.server.selection instanceof RowSelection) this.server.selection.select(sent);
  }
}
