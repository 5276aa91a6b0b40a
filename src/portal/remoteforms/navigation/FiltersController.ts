import { action, autorun, computed, runInAction } from "mobx";
import { ownTimeZone } from "../../../base/dates/timeZone";
import { reportFailure } from "../../../base/events/reportFailure";
import { html } from "../../../base/text/html";
import { isUnanswered } from "../../../base/transfer/http";
import { untilAnswered } from "../../../core/requests/untilAnswered";
import { Account } from "../../../core/session/Account";
import { FormFilters } from "../../../data/filters/FormFilters";
import { FormQuery } from "../../../data/filters/FormQuery";
import { FormsRemote } from "../../../data/remoteForms/FormsRemote";
import { isMobile } from "../../../ui/fields/device";
import type { RowDrop } from "../../../ui/grid/drag/RowDrop";
import type { Hit } from "../../../ui/grid/GridEvents";
import { GridModel } from "../../../ui/grid/GridModel";
import { openMenu } from "../../../ui/menus/openMenu";
import { UI } from "../../../ui/UI";
import type { RemoteFormsController } from "../RemoteFormsController";
import { filterColumns, filterMenu } from "./filterRows";

/** The user's saved filters, beside the list. The selected one is the one whose search the browser holds. */
export class FiltersController {
  readonly grid: GridModel<FormQuery>;
  #isRenaming = false;
  /** A new filter whose saving has failed. The server may have it: sent as the same record, it isn't made twice. */
  #unanswered: { filter: FormQuery; conditions: string } | undefined;

  constructor(readonly browser: RemoteFormsController) {
    const { model, ended } = browser;
    this.grid = new GridModel<FormQuery>({
      source: {
        get records() {
          return withNested(FormFilters.shown);
        },
      },
      columns: filterColumns(model),
      hideHeaders: true,
      rowHeight: 44,
      trackOver: true,
      dragsRows: !isMobile,
      takesRows: !isMobile,
    });
    this.#listenToGrid();
    const showSelected = () => {
      const applied = browser.loader.showsLinked ? undefined : this.selected;
      this.grid.selection.select(applied ?? [], { silent: true });
    };
    autorun(showSelected, { signal: ended });
    FormsRemote.events.on("load", (success) => void (success && this.#takeCount()), ended);
    FormsRemote.events.on("remove", () => this.#takeCount(), ended);
  }

  @computed get selected(): FormQuery | undefined {
    const { searchQueryId } = this.browser.search.values;
    return this.grid.rows.records.find(({ queryId }) => queryId && queryId === searchQueryId);
  }

  /** Loads the saved filters unless they are there. Without any, their panel goes. */
  async load({ force = false } = {}): Promise<void> {
    const { browser } = this;
    if (FormFilters.isLoaded && !force) return this.#showIfAny();
    try {
      await browser.signedIn();
    } catch {
      return browser.model.set({ prefilterExpanded: false });
    }
    if (FormFilters.isLoading) return;
    await untilAnswered(() => FormFilters.load().finally(() => this.#showIfAny()), browser.ended);
    if (browser.model.prefilterVisible) await browser.loadFilterStores();
  }

  /** Puts a filter's search into the browser, and loads it even if that changes no control. */
  @action
  onFilterSelect(filter: FormQuery, { collapses = true } = {}): void {
    const { model, search, loader } = this.browser;
    search.applyFilter(filter);
    loader.onFilterChange();
    if (!filter.name) this.renameFilter(filter);
    else if (collapses && this.browser.inherited("isSmallScreen")) model.set({ prefilterExpanded: false });
  }

  /** Adds the search as a filter that is still to be named. One that was left without a name is used again. */
  @action
  onSaveAs(): void {
    const { model, search, loader } = this.browser;
    const { queryId, ...query } = search.getFormQuery();
    const filter =
      this.#takeUnanswered() ??
      FormFilters.records.find(({ isNew, name }) => isNew && !name) ??
      new FormQuery();
    FormFilters.add(filter);
    const count = loader.showsSearch ? FormsRemote.total : null;
    filter.set({ ...query, timeZone: ownTimeZone(), count, index: FormFilters.records.length });
    search.set({ searchQueryId: null });
    model.set({ prefilterVisible: true });
    this.renameFilter(filter);
  }

  renameFilter(filter: FormQuery): void {
    this.browser.model.set({ prefilterExpanded: true });
    this.grid.reveal(filter);
    this.#isRenaming = true;
    this.grid.editing.start(filter, this.grid.columns.shown[0]);
    this.#isRenaming = false;
  }

  async saveAdvancedFilter(filter: FormQuery): Promise<void> {
    const { search } = this.browser;
    const { conditions } = search;
    if (FormFilters.shown.includes(filter)) filter.set({ index: FormFilters.shown.indexOf(filter) });
    if (filter.isNew) this.#unanswered = { filter, conditions };
    if (!(await this.#save(filter))) return;
    if (search.conditions !== conditions) return; // changed by hand, or by another filter
    search.set({ searchQueryId: filter.queryId });
    this.#takeCount();
  }

  async onSelectFilterIcon(filter: FormQuery, icon: string): Promise<void> {
    filter.set({ icon });
    await this.#save(filter);
  }

  /** The search and the list stay as they are. */
  async onDeleteFilter(filter: FormQuery): Promise<void> {
    if (!(await UI.confirmWarning("Confirm Delete", html`Delete "${filter.name}"?`))) return;
    if (!(await this.#write(() => FormFilters.erase(filter)))) return;
    this.browser.search.set({ searchQueryId: null });
    if (!FormFilters.records.length) this.browser.model.set({ prefilterVisible: false });
  }

  async onReorderFilter(
    filter: FormQuery,
    { target, position }: Omit<RowDrop<FormQuery>, "load">,
  ): Promise<void> {
    const others = FormFilters.shown.filter((other) => other !== filter && !other.isNew);
    const beside = target ? others.indexOf(target) : -1;
    const newIndex = beside < 0 ? others.length : beside + (position === "before" ? 0 : 1);
    const order = [...others.slice(0, newIndex), filter, ...others.slice(newIndex)];
    runInAction(() => {
      for (const [index, moved] of order.entries()) moved.set({ index });
    });
    if (await this.#write(() => FormQuery.reorder(filter.queryId ?? "", newIndex)))
      for (const moved of order) moved.commit();
  }

  #listenToGrid(): void {
    const { events } = this.grid;
    const isMovable = (filter: unknown) => FormFilters.records.some((top) => top === filter && !top.isNew);
    events.on("click", ({ record }) => {
      if (record) this.onFilterSelect(record);
      return false;
    });
    events.on(
      "selectionchange",
      ([filter]) => void (filter && this.onFilterSelect(filter, { collapses: false })),
    );
    events.on("contextmenu", (hit) => this.#onFilterRightClick(hit));
    events.on("beforeedit", () => this.#isRenaming);
    events.on("edit", ({ record }) => void this.saveAdvancedFilter(record));
    events.on("beforedrag", ({ records }) => records.every(isMovable));
    events.on("dragover", ({ load }) => load.records.every(isMovable));
    events.on("beforedrop", (drop) => {
      void this.onReorderFilter(drop.load.records[0] as FormQuery, drop);
      return false;
    });
  }

  #onFilterRightClick({ record, event }: Hit<FormQuery>): void {
    event.preventDefault();
    if (!record) return;
    this.onFilterSelect(record, { collapses: false });
    if (!record.isNew) void openMenu({ entries: filterMenu(record, this), at: event, label: "Saved filter" });
  }

  /** Once the filters have been loaded again, the user sees whether the unanswered one has arrived. */
  #takeUnanswered(): FormQuery | undefined {
    const { filter, conditions } = this.#unanswered ?? {};
    if (!filter?.isNew || FormFilters.isLoaded || conditions !== this.browser.search.conditions)
      return undefined;
    filter.set({ name: undefined });
    return filter;
  }

  #save(filter: FormQuery): Promise<boolean> {
    return this.#write(() => Account.whileSignedIn({}, () => FormFilters.save(filter)));
  }

  /** A failure takes every unsaved change back. A refused sign-in leaves them as they are. */
  async #write(request: () => Promise<void>): Promise<boolean> {
    await this.browser.signedIn();
    try {
      await request();
      return true;
    } catch (error) {
      reportFailure(error);
      this.#rejectTreeStoreChanges();
      if (!isUnanswered(error)) void this.load(); // perhaps because of what was changed or deleted elsewhere
      return false;
    }
  }

  @action
  #rejectTreeStoreChanges(): void {
    FormFilters.reject();
    FormFilters.isLoaded = false;
    if (!FormFilters.records.length) this.browser.model.set({ prefilterVisible: false });
  }

  /** The list's total is the count of the selected filter, once it shows that filter's documents. */
  #takeCount(): void {
    if (this.browser.loader.showsSearch) this.selected?.load({ count: FormsRemote.total });
  }

  #showIfAny(): void {
    this.browser.model.set({ prefilterVisible: FormFilters.isLoaded && FormFilters.records.length > 0 });
  }
}

/** Each filter with those below it. */
function withNested(filters: readonly FormQuery[]): FormQuery[] {
  return filters.flatMap((filter) => [
    filter,
    ...withNested(filter.children.filter((child) => child instanceof FormQuery)),
  ]);
}
