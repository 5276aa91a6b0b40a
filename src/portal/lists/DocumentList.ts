import { action, computed, observableRef } from "mobx";
import type { ReactNode } from "react";
import { viewState } from "../../base/page/viewState";
import { whenPageHides } from "../../base/page/whenPageHides";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { classNames } from "../../ui/classNames";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { formsTreeColumn } from "../../ui/grid/columns/kinds/formsTreeColumn";
import { withBookmark } from "../../ui/grid/columns/withBookmark";
import { GridModel } from "../../ui/grid/GridModel";
import type { RowPlace } from "../../ui/grid/GridView";
import { RecordMark } from "../../ui/grid/RecordMark";
import type { RecordSource, TreeSource } from "../../ui/grid/rows/Rows";
import { FormsModel } from "../../ui/grid/selection/FormsModel";
import type { MenuEntries } from "../../ui/menus/MenuEntry";
import { openMenu } from "../../ui/menus/openMenu";
import type { AnyController } from "../../ui/screens";
import { isInvalid, type RowPart, rowBodyRenderer, titleRenderer } from "./DocumentRow";
import { haveOneTemplate } from "./documentFacts";
import { FormActions } from "./FormActions";
import { MENU_COLUMN, RowPresses } from "./RowPresses";
import "./lists.css";

export interface DocumentListSettings<R extends AbstractForm> {
  source: RecordSource<R> | TreeSource<R>;
  /** Under this id, the device remembers the ticks and the scroll position. */
  stateId: string;
  /** Points at the document that was viewed last. */
  bookmark: RecordMark;
  open(form: R): unknown;
  menu(form: R): MenuEntries;
  /** A `Thumbnail`, or nothing where the rows leave no room for one. */
  picture(form: R): ReactNode;
  /** In a flat list: whether the document has the expander of related documents. */
  hasBranch?(form: R): boolean;
  emptyText?: string;
}

interface ListState {
  selected: string[];
  place?: RowPlace;
}

/**
 * One of the portal's lists of documents: its rows, ticks, presses and highlight, and the place where it was left.
 * Draw it as `<Grid grid={list.grid} className="document-list" />`.
 */
export class DocumentList<R extends AbstractForm> {
  readonly selection: FormsModel<R>;
  readonly grid: GridModel<R>;
  readonly actions: FormActions;
  /** The document that is pressed, pointed at on the map, or whose menu is open. */
  @observableRef accessor highlight: R | undefined;
  readonly #highlightMark = new RecordMark();

  constructor(
    host: AnyController,
    readonly settings: DocumentListSettings<R>,
  ) {
    // A list asks its source, not its rows: those are worked out only while they are drawn, and tiles share its ticks.
    const isTree = "childrenOf" in settings.source;
    this.selection = new FormsModel({ keeps: isTree ? "shown" : "listed", byId: isTree });
    this.actions = new FormActions(host);
    this.grid = this.#createGrid();
    new RowPresses(this.grid, {
      open: settings.open,
      highlight: (form) => this.setHighlight(form),
      clickPart: (form, part, target) => this.actions.onRowBodyClick(form, part as RowPart, target),
    });
    host.whenEnded(() => this.#saveState());
    whenPageHides(() => this.#saveState(), { until: host.ended });
  }

  /** The ticked documents, in the order in which they were ticked. */
  @computed get selected(): readonly R[] {
    return this.selection.records;
  }

  @computed get singleTemplateSelected(): boolean {
    return haveOneTemplate(this.selected);
  }

  /** Puts ticks and scroll position back as they were left, before the list is drawn. Documents that are gone are dropped. */
  @action
  restoreState(find: (id: string) => R | undefined): void {
    const { selected = [], place } = viewState.load<ListState>(this.settings.stateId) ?? {};
    this.selection.select(selected.flatMap((id) => find(id) ?? []));
    const isListed = place?.index || place?.above;
    this.grid.leftAtPlace = isListed ? place : undefined;
  }

  @action
  setHighlight(form: R | undefined): void {
    this.highlight = form;
    this.#highlightMark.set(form?.getId());
  }

  /** Ticks every listed document, or none when all are ticked. */
  @action
  checkAll(): void {
    const { tree, source } = this.grid.rows;
    const listed = tree ? this.grid.rows.records : source.records.slice();
    this.selection.select(listed.every((form) => this.selection.has(form)) ? [] : listed);
  }

  scrollToTop(): void {
    this.grid.leftAt = 0;
    this.grid.leftAtPlace = undefined;
    this.grid.view?.scrollToOffset(0);
  }

  /** Opens a document's menu under its button. The document is highlighted meanwhile. */
  async showContextMenu(form: R, button: Element): Promise<void> {
    this.setHighlight(form);
    await openMenu({ entries: this.settings.menu(form), at: button, align: "tr-br?", label: "Document" });
    this.setHighlight(undefined);
  }

  #createGrid(): GridModel<R> {
    const { source, bookmark, picture, hasBranch, emptyText } = this.settings;
    const title = withBookmark<R>({ id: "title", render: (_, form) => titleRenderer(form) }, bookmark);
    const press = (form: R, button: Element) => void this.showContextMenu(form, button);
    return new GridModel<R>({
      source,
      selection: this.selection,
      columns: [
        formsTreeColumn({
          ...title,
          selection: this.selection,
          hasBranch,
          thumbnail: picture,
          details: rowBodyRenderer,
        }),
        actionColumn<R>(
          [
            {
              glyph: "ellipsis",
              label: "Document menu",
              className: "portal-context-menu",
              press: (form, _, event) => press(form, event.currentTarget),
            },
          ],
          { id: MENU_COLUMN, width: 50 },
        ),
      ],
      hideHeaders: true,
      rowHeight: "auto",
      estimatedRowHeight: 85,
      emptyText,
      isEntry: (form) => bookmark.has(form),
      rowClass: (form) =>
        classNames(
          bookmark.has(form) && "portal-grid-item-bookmark",
          this.#highlightMark.has(form) && "portal-grid-item-highlight",
          isInvalid(form) && "portal-forms-invalid-row",
        ),
    });
  }

  #saveState(): void {
    const { view, leftAtPlace } = this.grid;
    const selected = this.selected.flatMap((form) => form.getId() ?? []);
    viewState.save(this.settings.stateId, {
      selected,
      place: view?.place ?? leftAtPlace,
    } satisfies ListState);
  }
}
