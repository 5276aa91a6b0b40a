import { action, computed, observable, observableRef, reaction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { searchFor } from "../../base/text/searchFor";
import { isUnanswered } from "../../base/transfer/http";
import { app } from "../../core/app";
import { whenBack } from "../../core/whenBack";
import { actionsColumn } from "../../embedded/grid/actionsColumn";
import type { DataColumn } from "../../embedded/grid/DataColumn";
import { DataGridModel } from "../../embedded/grid/DataGridModel";
import type { LoadState } from "../../embedded/store/Slice";
import { selectIsSignedIn } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import type { EditorProps } from "./SettingEditor";
import { deleteSetting, type Setting, type SettingKind } from "./SettingKind";

interface SettingsListSettings<T extends Setting> {
  kind: SettingKind<T>;
  records(): readonly T[];
  columns: readonly DataColumn<T>[];
  rowHeight: number | "auto";
  /** The user's roles don't let them change the records. */
  isReadOnly?: boolean;
}

/** A page of the settings: its records in a grid with a search by name, or one of them in the editor. */
export class SettingsList<T extends Setting> {
  @observable accessor search = "";
  /** There while the editor is shown. */
  @observableRef accessor edited: EditorProps<T> | undefined;
  @observable accessor loadState: LoadState = "loading";
  readonly grid: DataGridModel<T>;

  constructor(private readonly settings: SettingsListSettings<T>) {
    const { kind, columns, rowHeight, isReadOnly } = settings;
    const actions = isReadOnly ? [] : [actionsColumn<T>((record) => deleteSetting(kind, record))];
    this.grid = new DataGridModel({
      columns: [...columns, ...actions],
      rows: () => this.#rows,
      getRowId: ({ id }) => id,
      rowHeight,
      columnLines: true,
      onRowClick: isReadOnly ? undefined : (record) => this.edit(record),
    });
  }

  /**
   * Loads now, after each sign-in, when the user comes back to the page, and when the server is back. Returns how to end
   * that.
   */
  start(): () => void {
    const running = new AbortController();
    const { signal } = running;
    reaction(
      () => selectIsSignedIn(store),
      (isSignedIn) => void (isSignedIn && this.#load()),
      { signal, fireImmediately: true },
    );
    whenBack(() => this.#refresh(), signal);
    return () => running.abort();
  }

  @action
  setSearch(search: string): void {
    this.search = search;
  }

  @action
  edit(record?: T): void {
    // A save or a deletion that ends late must not close the editor that was opened meanwhile.
    const edited: EditorProps<T> = {
      record,
      onBackToGrid: () => this.edited === edited && this.#backToGrid(),
    };
    this.edited = edited;
    this.retry();
  }

  retry = (): void => {
    if (this.loadState === "failed") void this.#load();
  };

  @action
  #backToGrid(): void {
    this.edited = undefined;
    this.search = "";
    this.#refresh();
  }

  @computed get #rows(): readonly T[] {
    const matches = searchFor(this.search);
    return this.loadState === "loading" ? [] : this.settings.records().filter(({ name }) => matches(name));
  }

  /** The rows stay in view while those that others have changed are on their way. */
  #refresh(): void {
    if (this.loadState === "loaded" && selectIsSignedIn(store))
      this.settings.kind.load().catch(reportFailure);
  }

  async #load(): Promise<void> {
    this.#enter("loading");
    try {
      await this.settings.kind.load();
      this.#enter("loaded");
    } catch (error) {
      this.#enter("failed");
      if (isUnanswered(error)) app.once("serverback", this.retry);
      throw error;
    }
  }

  @action
  #enter(loadState: LoadState): void {
    this.loadState = loadState;
  }
}
