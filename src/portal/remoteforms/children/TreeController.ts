import { action, computed, observable, reaction } from "mobx";
import { reportFailure } from "../../../base/events/reportFailure";
import { FormIO } from "../../../data/remoteForms/FormIO";
import { FormsRemote } from "../../../data/remoteForms/FormsRemote";
import { FormsRemoteChildren as Children } from "../../../data/remoteForms/FormsRemoteChildren";
import type { RecordRow } from "../../../ui/grid/rows/Row";
import { UI } from "../../../ui/UI";
import type { DocumentList } from "../../lists/DocumentList";
import { thumbnailRenderer } from "../../lists/DocumentRow";
import { eachOnce } from "../../lists/documentFacts";
import type { RemoteFormsController } from "../RemoteFormsController";

/** Grows or shrinks between the document's row and the whole list. Resolves when the movement is over. */
export type Movement = (way: "grow" | "shrink", row: FormIO) => Promise<unknown>;

/** The documents that are related to one, shown over the list for as long as `expandedFormId` names it. */
export class TreeController {
  readonly list: DocumentList<FormIO>;
  /** The tree lies over the list, and has the bottom bar and the map. Stays true while it shrinks. */
  @observable accessor isShown = false;
  /** Set by the view while there is one. */
  move: Movement | undefined;

  constructor(readonly browser: RemoteFormsController) {
    this.list = browser.createList({
      source: Children,
      stateId: "rf-grid-children",
      picture: (node) => node.thumbnailVisible && thumbnailRenderer(node),
    });
    this.list.grid.events.on("expand", (row) => this.#onExpanderClick(row));
    this.list.grid.events.on("collapse", (row) => this.#onExpanderClick(row));
    browser.loader.events.on("request", () => this.#onListChange());
    const forgetIfHeld = (removed: readonly FormIO[]) => {
      if (removed.some(({ formId }) => Children.find(formId))) this.reload();
    };
    FormsRemote.events.on("remove", forgetIfHeld, browser.ended);
  }

  @computed get documents(): readonly FormIO[] {
    return eachOnce(Children.nodes);
  }

  get isLoading(): boolean {
    return Children.isLoading;
  }

  /** Shows the tree that was left open, and follows `expandedFormId` from now on. */
  start(): void {
    const { model, ended, loader } = this.browser;
    if (loader.illustration && loader.search.isEmpty) this.#close(); // there is no list to lie over
    if (model.expandedFormId) void this.#onShowChildren(model.expandedFormId, { isRestored: true });
    reaction(
      () => model.expandedFormId,
      (formId, before) =>
        void (formId ? this.#onShowChildren(formId) : this.#onHideChildren(before || undefined)),
      { signal: ended },
    );
  }

  /** Forgets the tree, which is out of date, and shows that of this document, if one is named. */
  reload(formId?: string): void {
    const { model } = this.browser;
    Children.reset();
    if (formId && formId === model.expandedFormId) void this.#onShowChildren(formId);
    else model.set({ expandedFormId: formId ?? false });
  }

  /** Takes a deleted document out. The list learns of it when the tree closes. */
  @action
  drop({ formId }: FormIO): void {
    for (const node of Children.nodes.filter((other) => other.formId === formId)) {
      const parent = Children.parentOf(node);
      Children.remove(node, "commit");
      if (parent && !Children.childrenOf(parent).length)
        for (const form of [parent, FormsRemote.find(parent.formId)]) form?.load({ leaf: true });
    }
    if (FormsRemote.find(formId)) this.browser.setInherited("refreshRemoteForms", true);
  }

  closeIfEmpty(): void {
    if (!Children.records.some((top) => Children.childrenOf(top).length)) this.#close();
  }

  /** Makes a document the only node, until its tree has come. It is looked for in tree, list and server. */
  async getRootFormById(formId: string): Promise<FormIO | undefined> {
    const form =
      Children.find(formId) ?? FormsRemote.find(formId) ?? (await FormIO.load(formId).catch(reportFailure));
    if (!form || !this.#isOpenFor(formId)) return undefined;
    const place = {
      children: undefined,
      leaf: false,
      expanded: true,
      thumbnailVisible: Boolean(form.thumbnail),
    };
    Children.loadData([{ ...form.getData(), ...place }]);
    return Children.records[0];
  }

  async #onShowChildren(formId: string, { isRestored = false } = {}): Promise<void> {
    const isFresh = !isRestored && !this.isShown;
    const isKnown = holdsTreeOf(formId);
    const root = isKnown ? Children.records[0] : await this.getRootFormById(formId);
    if (!this.#isOpenFor(formId)) return;
    if (!root) return this.#close();
    if (isFresh) this.#startAfresh();
    if (isKnown && isRestored) this.#restoreState();
    this.#show(true);
    const row = FormsRemote.find(formId);
    if (isFresh && row) void this.move?.("grow", row);
    if (!isKnown && !(await this.#load(formId))) return;
    if (!isKnown && isRestored) this.#restoreState();
    this.#reveal(formId, isFresh);
  }

  /** Returns whether the tree has come, and is still wanted. */
  async #load(formId: string): Promise<boolean> {
    const load = async () => {
      await this.browser.signedIn();
      if (!this.#isOpenFor(formId)) return;
      Children.changeUrl(formId);
      await Children.load();
    };
    const hasFailed = await load().then(
      () => false,
      (error) => reportFailure(error) ?? true,
    );
    if (!this.#isOpenFor(formId)) return false;
    const [top] = Children.records;
    if (!hasFailed && top && Children.childrenOf(top).length) return true;
    if (!hasFailed) UI.ghostMsg("No accessible data found.");
    this.reload();
    return false;
  }

  async #onHideChildren(formId: string | undefined): Promise<void> {
    const { list, model } = this.browser;
    if (Children.isLoading) Children.reset(); // its answer isn't wanted any more
    const row = FormsRemote.find(formId);
    if (this.isShown && row) {
      list.grid.reveal(row);
      await this.move?.("shrink", row);
    }
    if (model.expandedFormId) return;
    list.setHighlight(FormsRemote.find(this.list.highlight?.formId));
    this.#show(false);
    await this.browser.refreshMainGrid();
  }

  /** The topmost expander closes the tree; any other turns to the tree of its own document. */
  #onExpanderClick({ record, depth }: RecordRow<FormIO>): void {
    this.browser.model.set({ expandedFormId: depth > 0 && (record.formId ?? false) });
  }

  /** Another search ends the tree. The first one of a page doesn't: the tree was left open with it. */
  #onListChange(): void {
    if (FormsRemote.lastParams) this.reload();
  }

  @action
  #startAfresh(): void {
    this.list.selection.clear();
    this.list.setHighlight(undefined);
    this.list.scrollToTop();
  }

  #restoreState(): void {
    this.list.restoreState((id) => {
      const node = Children.find(id);
      if (node) Children.reveal(node);
      return node;
    });
  }

  /** Opens the top nodes, and what lies above the document. Under its parents, it is pointed out at first. */
  @action
  #reveal(formId: string, isFresh: boolean): void {
    const { rows } = this.list.grid;
    const node = Children.find(formId);
    for (const top of Children.records) rows.open(top);
    if (!node) return;
    Children.reveal(node);
    if (!isFresh || node === Children.records[0]) return;
    rows.open(node);
    this.list.setHighlight(node);
  }

  #isOpenFor(formId: string): boolean {
    return this.browser.model.expandedFormId === formId && !this.browser.ended.aborted;
  }

  #close(): void {
    this.browser.model.set({ expandedFormId: false });
  }

  @action
  #show(isShown: boolean): void {
    this.isShown = isShown;
  }
}

/** Whether the document is in the tree that was loaded last, with all that lies below it. */
function holdsTreeOf(formId: string): boolean {
  const node = Children.find(formId);
  if (!node) return false;
  return (
    Children.childrenOf(node).length > 0 || (Children.isLeaf(node) && Children.parentOf(node) !== undefined)
  );
}
