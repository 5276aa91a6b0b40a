/*
 * Ties the toolbox grid and the tree of a page's components to the template behind them. Grid
 * events and public methods first check what the user wants, ask where data in uploaded documents
 * could be hidden, and then run the change as a callback of designer.changePage. The selection is
 * the shared state: the tree and select() fill it, converting, deleting, copying and pasting start
 * from it, and each change of it is passed on to the canvas and the properties. Copied nodes lie
 * in a clipboard at module level, so they belong to no single controller.
 */
import { action, autorun, observable, reaction } from "mobx";
import { viewState } from "../../base/page/viewState";
import { html } from "../../base/text/html";
import { app } from "../../core/app";
import { FileService } from "../../data/files/FileService";
import { keepFiles } from "../../data/files/keptFiles";
import type { RowDrop } from "../../ui/grid/drag/RowDrop";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import type { Hit } from "../../ui/grid/GridEvents";
import type { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { Region } from "../../ui/layouts/Region";
import { openMenu } from "../../ui/menus/openMenu";
import { pageSize } from "../../ui/pageSize";
import { painted } from "../../ui/painted";
import { UI } from "../../ui/UI";
import type { DesignerController } from "../DesignerController";
import { NodeSelector } from "../filter/NodeSelector";
import { dataFlags, FormEditorNode, type NodeData, outermost } from "../page/FormEditorNode";
import type { Copy, KeptParts } from "../page/PageTree";
import { needForName, toggleFlag } from "./dataFlags";
import { pageGrid, toolboxGrid } from "./structureGrids";

/**
 * Also the width the panel goes back to as soon as the data columns are hidden.
 */
const WIDTH = 400;
/** What the tree needs with its data columns, and what toolbox and labels add to that. */
const widthsWithData = { tree: 600, toolbox: 170, label: 100 };
/** This key switches expert mode on when it is typed outside of all fields. */
const EXPERT_KEY = "X";

/** Outlives the designer: what is copied in one template can be pasted into another. */
const clipboard: { nodes: readonly NodeData[]; kept: KeptParts; letGo(): void } = {
  nodes: [],
  kept: { files: [], lists: [] },
  // Replaced once keepFiles calls the function it gets from fillClipboard; from then on it
  // resolves the promise that keeps the copied files.
  letGo() {},
};
app.on("login", emptyClipboard);
app.on("logout", emptyClipboard);

/** The toolbox and the page tree, and all that changes the structure of a page. */
export class FormEditorController {
  /**
   * The widest layout, tree with toolbox and labels, needs 600 + 170 + 100 = 870, which is still
   * below max.
   */
  readonly region = new Region({
    size: WIDTH,
    min: 300,
    max: 1000,
    collapsed: pageSize.isSmall,
    stateId: "design-editor",
  });
  readonly toolbox = toolboxGrid();
  readonly #selection = new RowSelection<FormEditorNode>({ mode: "multi" });
  readonly inspector: GridModel<FormEditorNode>;
  /**
   * With ?? a stored false survives; only where nothing has been saved does the toolbox start out
   * visible.
   */
  @observable accessor toolboxVisible = viewState.load<boolean>("design-btn-toolbox") ?? true;
  @observable accessor advancedDataColumnsVisible =
    viewState.load<boolean>("design-btn-advanced-data-columns") ?? false;
  /** Expert mode: labels are shown, and keys can be edited. */
  @observable accessor rawSettingsEnabled = false;

  /**
   * The order counts: #listen and the autorun both use the inspector, and the autorun runs at
   * once, so the columns fit the restored settings from the start. The reaction waits for the
   * first change of the needed width and leaves the region's size alone until then. All of them
   * but the grid listeners end with the designer's signal.
   */
  constructor(readonly designer: DesignerController) {
    const signal = designer.ended;
    this.inspector = pageGrid(designer.tree, this.#selection);
    this.#listen();
    autorun(() => this.#showColumns(), { signal });
    reaction(
      () => this.#neededWidth,
      (needed, before) => this.#fitWidth(needed, before),
      { signal },
    );
    // Listens on the whole document, as the key may be typed while neither grid has the focus.
    // Where there is no document, nothing is registered.
    globalThis.document?.addEventListener("keydown", (event) => this.#onPageKey(event), { signal });
  }

  get selected(): readonly FormEditorNode[] {
    return this.#selection.records;
  }

  /** Selects these nodes and no others, and brings them into view. */
  @action
  select(nodes: readonly FormEditorNode[]): void {
    const { focus, columns } = this.inspector;
    const last = nodes.at(-1);
    for (const node of nodes) this.designer.tree.reveal(node);
    this.#selection.select(nodes);
    // An empty list has cleared the selection by now, which is how removeNodes uses it; there is
    // no row to focus or to scroll to.
    if (!last) return;
    this.#selection.startRangeAt(last);
    focus.set({ row: last, column: columns.shown[0] });
    void painted().then(() => this.inspector.reveal(last)); // only a row that is drawn can be scrolled to
  }

  @action
  toggleToolbox(): void {
    // The panel follows through #neededWidth, but only while the data columns are shown; without
    // them it needs 400 either way.
    this.toolboxVisible = !this.toolboxVisible;
    viewState.save("design-btn-toolbox", this.toolboxVisible);
  }

  @action
  toggleAdvancedDataColumns(): void {
    // Nothing is shown or resized here: the autorun and the reaction from the constructor both
    // depend on this value.
    this.advancedDataColumnsVisible = !this.advancedDataColumnsVisible;
    viewState.save("design-btn-advanced-data-columns", this.advancedDataColumnsVisible);
  }

  /** Gives a property a value wherever the page's components have it. */
  setConfigAllFields(name: "allowBlank" | "readOnly", value: boolean | null): void {
    // Asks whether the property is present, not whether it is true: a node with allowBlank: false
    // is included, one without allowBlank is not given any.
    const nodes = this.designer.tree.nodes.filter(({ configs }) => name in configs);
    this.designer.changePage(() => nodes.forEach((node) => void node.configure({ [name]: value })));
  }

  /**
   * Each node gets its own target type from NodeSelector, so a mixed selection may end up with
   * different types for one xtype. With nothing selected the notice appears, no question is asked
   * and convertAll reports false.
   */
  async switchComponents(xtype: string): Promise<void> {
    const nodes = this.#selectedOrTell("Selected components first.");
    const typeFor = (node: FormEditorNode) => NodeSelector.selectNodeType(node, xtype);
    const warning =
      "WARNING: Existing data in uploaded documents will be hidden where the new component can't hold it, such as further " +
      "choices, or the names of items that have short values.";
    const isShortened = (node: FormEditorNode) => this.designer.tree.hasShortValues(node);
    // The nodes are only examined for a template that has been uploaded; one node that would hide
    // values is enough for the question.
    const isHiding =
      this.#hasDocuments && nodes.some((node) => node.hidesValuesAs(typeFor(node), isShortened(node)));
    if (isHiding && !(await UI.confirmWarning("Convert component(s)?", warning))) return;
    const convert = (node: FormEditorNode) => node.switchType(typeFor(node));
    const convertAll = () => {
      // This filter does the converting: switchType runs for each node, and those for which it
      // returns something truthy are handed to dropUnusedLists.
      const converted = nodes.filter(convert);
      this.designer.tree.dropUnusedLists(converted);
      return converted.length > 0;
    };
    this.designer.changePage(convertAll, { schema: true });
  }

  async removeNodes(): Promise<void> {
    const nodes = this.#selectedOrTell("Select component(s).");
    const { canvas, template, tree } = this.designer;
    const question = nodes.includes(tree.root)
      ? `Delete everything on "${tree.root.configs.caption}"?`
      : "Delete component(s)?";
    const warning =
      "WARNING: Existing data in uploaded documents will be hidden unless you assign the data key to another component.";
    const message = warning + tree.warningWithout(nodes);
    // The length is tested first, so the notice about an empty selection is not followed by a
    // question.
    if (nodes.length === 0 || !(await UI.confirmWarning(question, message))) return;
    const remove = () => {
      // Removal and clearing the selection belong to one change, so that selected no longer gives
      // nodes that have left the page.
      canvas.design.removeNodes(nodes, template);
      this.select([]);
    };
    this.designer.changePage(remove, { schema: true });
  }

  copyNodes(): void {
    const selected = this.#selectedOrTell("Select component(s).");
    // The root is the node without a parent and is left out here. Selected along with others, it
    // causes the notice below while the others are still copied; selected alone, it leaves the
    // clipboard as it was.
    const nodes = outermost(selected.filter(({ parent }) => parent));
    if (selected.includes(this.designer.tree.root)) UI.ghostMsg("Cannot copy Active Page.");
    if (nodes.length === 0) return;
    // Files and lists are found by the item id of the component they belong to, so the ids of
    // everything inside a box are needed, too. For a box _g that holds _a the set is {_g, _a}, and
    // a file with the key _a is copied along.
    const itemIds = new Set(nodes.flatMap((node) => node.withDescendants.map(({ itemId }) => itemId)));
    const { files, lists } = this.designer.template;
    const isOfCopied = ({ key }: { key: string }) => itemIds.has(key);
    fillClipboard(
      nodes.map((node) => node.getTreeConfigs()),
      {
        files: files.filter(isOfCopied).map((file) => ({ ...file })),
        lists: lists.filter(isOfCopied),
      },
    );
    UI.ghostMsg("Copied to clipboard.");
  }

  /** Puts each copied node right after the last selected one, or at the end of the page. */
  pasteNodes({ keepIdentity = false } = {}): void {
    if (clipboard.nodes.length === 0) UI.ghostMsg("Clipboard is empty.");
    const { tree, canvas } = this.designer;
    const { kept } = clipboard;
    // Without a selection the root is the anchor. It has no parent, so it also becomes the box
    // that is pasted into.
    const anchor = outermost(this.selected).at(-1) ?? tree.root;
    const under = anchor.parent ?? anchor;
    const paste = (data: NodeData): Copy[] => {
      // A node that isn't allowed here is skipped and the rest are still pasted, whereas #place
      // refuses all rows if one doesn't fit.
      if (!under.isAllowedDrop(data)) return [];
      const node = tree.insertNode(data, { under, before: anchor.nextSibling }, { keepIdentity, kept });
      canvas.design.updatePosition(node);
      return [[data, node]];
    };
    // Returns false when no node was pasted, be it that the clipboard is empty or that none is
    // allowed here. With keepIdentity, nameEachOther is left out.
    const pasteAll = () => {
      const pasted = clipboard.nodes.flatMap(paste);
      if (!keepIdentity) tree.nameEachOther(pasted);
      return pasted.length > 0 && this.select(pasted.map(([, node]) => node));
    };
    this.designer.changePage(pasteAll, { schema: true });
  }

  /**
   * The handlers for drag, drop, edit and key events answer with a boolean, and false means that
   * the grid shall not go on by itself.
   */
  #listen(): void {
    const { events } = this.inspector;
    events.on("selectionchange", (nodes) => this.#onSelectNodes(nodes));
    // One root among the dragged rows is enough to refuse the whole drag.
    events.on("beforedrag", ({ records }) => !records.includes(this.designer.tree.root));
    // Appending is possible anywhere, even below the last row, but before and after need a target
    // with a parent: nothing can lie beside the root.
    events.on("dragover", ({ target, position }) => position === "append" || target?.parent !== undefined);
    events.on("beforedrop", (drop) => this.#onBeforeDrop(drop));
    events.on("beforeedit", (change) => this.#mayEdit(change));
    events.on("validateedit", (change) => this.#validateEdit(change));
    events.on("edit", ({ field }) =>
      this.designer.changePage(() => true, { schema: true, redraw: field === "ownKey" }),
    );
    events.on("key", (event) => this.#onNodeKey(event));
    this.toolbox.events.on("key", (event) => this.#onToolKey(event));
    events.on("click", (hit) => this.#onNodeClick(hit));
    events.on("contextmenu", (hit) => this.#onNodeRightClick(hit));
    // The root, which has no parent, is opened again as soon as it is collapsed; other rows stay
    // closed.
    events.on("collapse", ({ record }) => record.parent ?? this.inspector.rows.open(record));
  }

  #onSelectNodes(nodes: readonly FormEditorNode[]): void {
    this.designer.canvas.design.highlightNodes(nodes);
    this.designer.properties.show(nodes);
  }

  /** The grid itself is left nothing to do. */
  #onBeforeDrop({ load, target, position }: RowDrop<FormEditorNode>): false {
    // Rows of another kind are ignored; if none are left, #place ends without a change. It is not
    // awaited, because the event needs its answer before a question could be answered.
    const rows = load.records.filter((row) => row instanceof FormEditorNode);
    void this.#place(rows, target, position);
    return false;
  }

  /** Who can't drag presses Enter: the component goes into the selected one, or behind it where that takes none. */
  #onToolKey(event: KeyboardEvent): boolean {
    // Group rows have no xtype, so Enter on them is left to the grid.
    const tool = this.toolbox.focus.record;
    if (event.key !== "Enter" || !tool?.xtype) return true;
    event.preventDefault();
    // A key that is held down adds one component, not a row of them.
    if (event.repeat) return false;
    const target = this.selected.at(-1) ?? this.designer.tree.root;
    void this.#place([tool], target, target.parent && !target.accepts(tool) ? "after" : "append");
    return false;
  }

  /** Rows of the toolbox are copied, those of the page are moved. */
  async #place(
    rows: readonly FormEditorNode[],
    target: FormEditorNode | undefined,
    position: RowDrop<FormEditorNode>["position"],
  ): Promise<void> {
    const { tree, canvas } = this.designer;
    const dragged = outermost(rows);
    // Dropping before or after a row means its parent; a drop without a target goes to the root.
    const under = (position === "append" ? target : target?.parent) ?? tree.root;
    if (dragged.length === 0 || !dragged.every((row) => under.isAllowedDrop(row))) return;

    const from = target && position !== "append" ? under.children.indexOf(target) : under.children.length;
    // Dragged rows can't mark the place, since they leave it themselves. With children A, B, C, D
    // and C dropped after B, from is 1, the slice is C, D, and D is the mark. For "append" the
    // slice is empty and before stays undefined, which means the end.
    const before = under.children
      .slice(position === "after" ? from + 1 : from)
      .find((node) => !dragged.includes(node));
    const move = () => {
      tree.place(dragged, { under, before });
      tree.reveal(dragged[0]);
    };
    const add = () => {
      const node = tree.insertNode(dragged[0].getTreeConfigs(), { under, before });
      canvas.design.updatePosition(node);
      this.select([node]);
    };
    // Only rows that are already in the page's tree are moved. A toolbox row stays where it is and
    // is inserted as a new node made from its configs.
    const isMove = tree.nodes.includes(dragged[0]);
    const isHiding = isMove && this.#hasDocuments && dragged.some((node) => node.hidesValuesIn(under));
    const warning =
      "WARNING: Existing data in uploaded documents will be hidden, as it stays where the component was.";
    if (isHiding && !(await UI.confirmWarning("Move component(s)?", warning))) return;
    this.designer.changePage(isMove ? move : add, { schema: true });
  }

  /**
   * Without a key no cell can be edited. Otherwise the key needs expert mode, the label needs a
   * leaf, and the name is open to boxes as well.
   */
  #mayEdit({ record, field }: CellChange<FormEditorNode>): boolean {
    if (!record.hasKey) return false;
    return field === "ownKey" ? this.rawSettingsEnabled : field !== "label" || record.leaf;
  }

  #validateEdit(change: CellChange<FormEditorNode>): boolean {
    const { field, value, record } = change;
    // A function, so that the variables are gathered only when a key was edited, not for each name
    // or label.
    const isVariable = () => this.designer.template.getCalculationVariables().includes(String(value));
    const objection =
      (field === "keyName" && !value && needForName(record)) ||
      (field === "ownKey" && isVariable() && html`Formulas have a variable {${String(value)}}.`);
    if (objection) UI.ghostMsg(objection);
    // The refusal is told twice, in the change itself and in the returned value.
    change.cancel = Boolean(objection);
    return !objection;
  }

  /**
   * True hands the key on to the grid. Enter does so while the name column is hidden, as there is
   * no cell to edit then, and so does a space outside the flag columns.
   */
  #onNodeKey(event: KeyboardEvent): boolean {
    const { focus, editing, columns } = this.inspector;
    const name = columns.shown.find(({ id }) => id === "keyName");
    const isOnFlag = dataFlags.some((flag) => flag === focus.columnId);
    if (event.key === "Backspace" || event.key === "Delete") void this.removeNodes();
    else if (event.key === " " && isOnFlag && focus.record) this.#toggleFlag(focus.record, focus.columnId);
    else if (event.key === "Enter" && name && focus.record) editing.start(focus.record, name);
    else return true;
    event.preventDefault();
    return false;
  }

  #onNodeClick({ record, column }: Hit<FormEditorNode>): void {
    if (record) this.#toggleFlag(record, column?.id);
  }

  #toggleFlag(node: FormEditorNode, columnId: string | undefined): void {
    // Clicks arrive here from every column; an id that is no flag finds nothing and changes
    // nothing.
    const flag = dataFlags.find((each) => each === columnId);
    const { designer } = this;
    // The page is loaded with the flags that the schema has.
    if (flag)
      designer.changePage(() => toggleFlag(node, flag, designer.template), { schema: true, redraw: false });
  }

  #onNodeRightClick({ record, event }: Hit<FormEditorNode>): void {
    // Beside the rows the browser's own menu still opens.
    if (!record) return;
    event.preventDefault();
    const run = () => UI.alert("Item ID", html`${record.itemId}`);
    void openMenu({ at: event, entries: [{ text: "Show Item ID", run }] });
  }

  @action
  #onPageKey({ key, target, ctrlKey, metaKey }: KeyboardEvent): void {
    const isTyping =
      target instanceof Element && target.closest("input, textarea, select, [contenteditable]");
    // The key is compared in upper case, so a plain x does nothing. No method here switches expert
    // mode off again.
    if (key === EXPERT_KEY && !isTyping && !ctrlKey && !metaKey) this.rawSettingsEnabled = true;
  }

  #showColumns(): void {
    const { advancedDataColumnsVisible: show, rawSettingsEnabled } = this;
    // The first column holds the tree and stays. Labels need both the data columns and expert
    // mode.
    for (const column of this.inspector.columns.every.slice(1))
      column.change({ hidden: !show || (column.id === "label" && !rawSettingsEnabled) });
  }

  /**
   * Data columns with the toolbox but without labels need 600 + 170 = 770; with the toolbox
   * hidden, too, 600 remain.
   */
  get #neededWidth(): number {
    if (!this.advancedDataColumnsVisible) return WIDTH;
    const { tree, toolbox, label } = widthsWithData;
    return tree + (this.toolboxVisible ? toolbox : 0) + (this.rawSettingsEnabled ? label : 0);
  }

  /** A panel that the user has made wider stays so for as long as the data columns are shown. */
  #fitWidth(needed: number, before: number): void {
    const { region } = this;
    // At 900, a step from 770 to 870 changes nothing, while a panel at 770 grows to 870. Once the
    // data columns are hidden this is false, and even the panel at 900 shrinks to 400.
    const staysWider = this.advancedDataColumnsVisible && region.size > Math.max(needed, before);
    if (!staysWider) region.resize(needed);
    region.save();
  }

  /** Where a template was never uploaded, no data can be hidden. */
  get #hasDocuments(): boolean {
    return !this.designer.template.phantom;
  }

  /**
   * Tells but doesn't stop: callers get the empty list and have to cope with it.
   */
  #selectedOrTell(notice: string): readonly FormEditorNode[] {
    if (this.selected.length === 0) UI.ghostMsg(notice);
    return this.selected;
  }
}

/** What one user has copied is none of the next one's business. */
function emptyClipboard(): void {
  fillClipboard([], { files: [], lists: [] });
}

/** Copied pictures stay on the device until something else is copied, also when their template drops them. */
function fillClipboard(nodes: readonly NodeData[], kept: KeptParts): void {
  // Read before the clipboard is overwritten, as these files are removed at the end. The old letGo
  // is also called first, because the new keepFiles call puts another resolver in its place.
  const { files: before } = clipboard.kept;
  clipboard.letGo();
  Object.assign(clipboard, { nodes, kept });
  void keepFiles(
    kept.files,
    () => new Promise<void>((resolve) => Object.assign(clipboard, { letGo: resolve })),
  );
  if (before.length) void FileService.remove(before);
}
