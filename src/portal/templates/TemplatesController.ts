import { action, actionBound, observable, reaction, runInAction } from "mobx";
import { viewState } from "../../base/page/viewState";
import { whenPageHides } from "../../base/page/whenPageHides";
import { copyDeep } from "../../base/values/copyDeep";
import { simpleId } from "../../base/values/ids";
import { app } from "../../core/app";
import { Request } from "../../core/requests/Request";
import { createForm } from "../../data/documents/createForm";
import { ResourceService } from "../../data/resources/ResourceService";
import type { DataSet } from "../../data/templates/AbstractTemplate";
import { Template } from "../../data/templates/Template";
import { TemplateService } from "../../data/templates/TemplateService";
import { Templates } from "../../data/templates/Templates";
import { templateSearch } from "../../data/templates/templateSearch";
import type { RowDrop } from "../../ui/grid/drag/RowDrop";
import type { GridModel } from "../../ui/grid/GridModel";
import type { RowPlace } from "../../ui/grid/GridView";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { templateOrder } from "./TemplateOrder";
import { BILLING_COLUMN, type BillingModule, templatesGrid } from "./templatesGrid";

interface GridState {
  /** The device's id of the selected template. */
  selected?: string;
  place?: RowPlace;
  expandedGroups: unknown[];
}

/** The designers' list of all templates on the device. */
export class TemplatesController extends ViewController {
  @observable accessor searchTerm = "";
  readonly billingModules = observable.array<BillingModule>([], { deep: false });
  readonly grid: GridModel<Template> = templatesGrid(this);

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    const { events } = this.grid;
    events.on("beforeedit", ({ record }) => this.isEditMode && !record.syncFrom);
    events.on("edit", ({ record, field, originalValue }) => {
      if (field !== "group") return;
      record.set({ formerGroup: record.formerGroup ?? String(originalValue ?? "") });
      this.grid.reveal(record); // it still has to be uploaded
    });
    events.on("click", ({ column }) => column?.id !== "upload"); // an upload leaves the selection alone
    events.on("dragover", ({ target }) => target !== undefined);
    events.on("beforedrop", (drop) => this.#move(drop));
    this.#restoreState();
    this.#showFound();
    this.whenEnded(() => this.#saveState());
    whenPageHides(() => this.#saveState(), { until: this.ended });
    globalThis.document?.addEventListener("keydown", (event) => void this.#onKey(event), {
      signal: this.ended,
    });
  }

  get isEditMode(): boolean {
    return Boolean(this.inherited("editMode"));
  }

  @actionBound
  search(term: string): void {
    const matches = templateSearch(term);
    this.searchTerm = term;
    const { rows } = this.grid;
    rows.filters.delete("search");
    if (!term.trim()) return;
    rows.filters.set("search", ({ name, groupDefault, templateId }) =>
      matches(name, groupDefault, templateId),
    );
  }

  /** Opens the groups of what a search finds, also of templates that come meanwhile. */
  #showFound(): void {
    const { rows } = this.grid;
    const found = () => [this.searchTerm, ...rows.groups.map(({ key }) => key)].join("\n");
    reaction(
      () => this.searchTerm.trim() && found(),
      (isSearching) => isSearching && rows.openGroups(() => true),
      { signal: this.ended },
    );
  }

  refresh = () =>
    this.attempt(async () => {
      await ResourceService.syncTemplates();
      const { rows } = this.grid;
      if (rows.groups.length === 1) rows.openGroups(() => true); // a company's first template is in sight at once
    });

  upload = (template: Template) => this.attempt(() => TemplateService.upload(template), this.savingText);

  publish = (template: Template) =>
    this.attempt(() => TemplateService.publish(template, !template.published));

  newTemplate = () => this.#openDesigner(this.#add({ name: `New Template_${simpleId()}` }));

  /** Opens the designer, once the user holds the lock. */
  async edit(template: Template): Promise<void> {
    if (template.lockedBy && !this.#holdsLock(template)) return UI.ghostMsg("Locked by somebody else.");
    const needsLock = !template.lockedBy && !template.phantom;
    if (needsLock && !(await this.attempt(() => TemplateService.lock(template)))) return;
    if (!this.ended.aborted) this.#openDesigner(template);
  }

  /** The copy has the design, but none of the ties to other templates and companies. */
  copy(template: Template): void {
    const { id, templateId, lockedBy, ...data } = copyDeep(template.getData());
    this.#add({
      ...data,
      name: `${template.name} - Copy`,
      formerProposals: [],
      formulaTimes: {},
      attachments: [],
      primaryKeyStringTemplates: [],
      foreignKeySettings: [],
      mergeTemplates: [],
      eventMaps: [],
      mergeSettings: {},
      // What an owner hides from its partners is nothing for their own templates.
      ...(template.syncFrom
        ? { accessRestriction: null }
        : { copiedFrom: template.templateId ?? template.copiedFrom }),
      syncFrom: null,
    });
  }

  /** Deletes a template, or only what has been changed in it on this device. */
  async remove(template: Template): Promise<void> {
    const { name, phantom, dirty } = template;
    const deletion = phantom ? "Delete template design?" : "Delete from the cloud?";
    const question = dirty && !phantom ? "Discard changes and reset to original template?" : deletion;
    if (!(await UI.confirmWarning(`"${name}"`, question))) return;
    await this.attempt(() => {
      if (phantom) return TemplateService.removeLocal(template);
      return dirty ? this.#discard(template) : TemplateService.remove(template);
    });
  }

  async toggleLock(template: Template): Promise<void> {
    if (this.#holdsLock(template) && template.dirty)
      return UI.ghostMsg("Upload or delete your changes before unlocking.");
    await this.attempt(async () => {
      if (!template.lockedBy) await TemplateService.lock(template);
      else if (this.#holdsLock(template)) await TemplateService.unlock(template);
      else if (await mayBreakLock(template)) await TemplateService.unlock(template, { override: true });
    });
  }

  /** Opens a new document, with the values of a set of default data. */
  newDocument(template: Template, dataSet?: DataSet): void {
    // A document names its template by the server's id.
    if (template.templateId) app.fire("opensavedform", createForm(template, dataSet));
    else UI.ghostMsg("Upload first.");
  }

  /** Without a time, the server's version comes anew. When that can't be had, the changed one stays. */
  async #discard(template: Template): Promise<void> {
    const { lastChange } = template;
    template.set({ dirty: false, lastChange: undefined });
    try {
      // Changes can be made without the lock: one that a colleague holds by now must stay.
      if (this.#holdsLock(template)) await TemplateService.unlock(template);
      await TemplateService.sync();
    } finally {
      if (!template.lastChange) template.set({ dirty: true, lastChange });
    }
  }

  #holdsLock({ lockedBy }: Template): boolean {
    return Boolean(lockedBy) && lockedBy === this.inherited("currentUser")?.userId;
  }

  /** It stays in sight whatever it will be called: it still has to be uploaded. */
  #add(data: ConstructorParameters<typeof Template>[0]): Template {
    this.search("");
    const template = new Template({ ...data, published: false, hidden: true, phantom: true, dirty: true });
    Templates.add(template);
    this.grid.reveal(template);
    this.grid.selection.select(template);
    return template;
  }

  /** The template's group is open when the portal comes back. */
  #openDesigner(template: Template): void {
    this.grid.rows.reveal(template);
    app.fire("opendesigner", template);
  }

  /** The order is kept in the templates' numbers, not by the grid. */
  #move({ load, target, position }: RowDrop<Template>): false {
    const [template] = load.records;
    if (!(template instanceof Template) || !target || position === "append") return false;
    const listed = this.grid.rows.groups.flatMap(({ records }) => records);
    void templateOrder.move(listed, { template, target, position });
    return false;
  }

  /** A capital B brings out the billing modules, unless it is typed into a field. */
  async #onKey({ key, target }: KeyboardEvent): Promise<void> {
    const column = this.grid.columns.find(BILLING_COLUMN);
    const isTyped = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (key !== "B" || isTyped || !column?.hidden || this.isBusy) return;
    await this.attempt(async () => {
      const modules = await Request.get<BillingModule[]>({ url: "billing/modules/", accepts: Array.isArray });
      runInAction(() => {
        this.billingModules.replace(modules);
        column.change({ hidden: false });
      });
    });
  }

  @action
  #restoreState(): void {
    const { grid } = this;
    this.search(viewState.load<{ searchTerm?: string }>("t")?.searchTerm ?? "");
    const { selected, place, expandedGroups = [] } = viewState.load<GridState>("tg") ?? {};
    const isOnlyGroup = grid.rows.groups.length === 1;
    grid.rows.openGroups(({ value }) => isOnlyGroup || expandedGroups.includes(value));
    grid.leftAtPlace = place && place.index < grid.rows.all.length ? place : undefined;
    const left = Templates.find(selected ?? "");
    if (!left) return;
    if (!grid.rows.records.includes(left)) {
      // It was renamed, and stays in sight: it still has to be uploaded.
      this.search("");
      grid.reveal(left);
      grid.leftAtPlace = { index: grid.rows.indexOf(left.key), above: 0 };
    }
    grid.selection.select(left);
  }

  #saveState(): void {
    const { selection, rows, view, leftAtPlace } = this.grid;
    viewState.save("t", { searchTerm: this.searchTerm });
    viewState.save("tg", {
      selected: selection.records[0]?.id,
      place: view?.place ?? leftAtPlace,
      expandedGroups: rows.groups.filter(({ isOpen }) => isOpen).map(({ value }) => value),
    } satisfies GridState);
  }
}

async function mayBreakLock(template: Template): Promise<boolean> {
  const holder = await TemplateService.getLocking(template);
  return UI.confirmWarning(
    `Locked by ${holder}`,
    "Do you want to unlock the template and override other changes?",
  );
}
