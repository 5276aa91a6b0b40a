import { action } from "mobx";
import type { PageComponent } from "../../base/templates/PageComponent";
import { walkPages } from "../../base/templates/walkPages";
import { html } from "../../base/text/html";
import type { FileRef } from "../../data/files/FileRef";
import { FileService } from "../../data/files/FileService";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import type { Component } from "../../ui/Component";
import { type Carried, type DropPlace, dropPlace } from "../../ui/gestures/carry";
import { RowLoad } from "../../ui/grid/drag/RowDrop";
import { painted } from "../../ui/painted";
import { UI } from "../../ui/UI";
import { formController } from "../runtime/FormController";
import type { DesignNode, DesignTree } from "./DesignTree";
import { designedAt, designedId, elementsOf } from "./designedComponents";
import { designGestures } from "./designGestures";
import { snapToGrid } from "./designStep";
import type { PanelController } from "./PanelController";

/** Where a component stands in a box that lets it stand anywhere, in pixels. */
export type Place = { x: number; y: number };

/** What stays free between a new component and the one above it. */
const GAP = 9;
const HEADER_HEIGHT = 40;

/** What the designer does with the pages in a form panel. Nodes that are dropped on them are handed to the designer. */
export class PageDesign implements DropPlace {
  #highlighted: ReadonlySet<string> = new Set();
  #framed: readonly HTMLElement[] = [];
  /** What was highlighted last is not on the page yet. */
  #awaitsReveal = false;
  #dropBox: Element | null | undefined;
  /** How the last page in view was scrolled, while its successor isn't drawn yet. */
  #scrolled = { left: 0, top: 0 };

  constructor(readonly panel: PanelController) {}

  /** For the `ref` of what holds the pages. */
  readonly drawnIn = (body: HTMLElement | null): (() => void) | undefined => {
    if (!body) return undefined;
    const ends = [dropPlace(body, this), designGestures(body, this.panel)];
    return () => ends.forEach((end) => void end());
  };

  /** Shows a page in place of the one with its item id, scrolled as that was, or as a new one at the end. */
  @action
  refreshPage(page: PageComponent): void {
    const { pages } = this.panel;
    const before = pages.children.find(({ itemId }) => itemId === page.itemId);
    const index = before ? pages.children.indexOf(before) : pages.children.length;
    this.#keepingScroll(before, () => {
      if (before) pages.remove(before);
      const after = pages.insert(index, page);
      formController.current?.start();
      this.panel.setCard(after, { silent: true });
    });
  }

  /** Shows all pages anew, and stays at the one in view, if that is still among them. */
  @action
  refreshAll(pages: readonly PageComponent[]): void {
    const { activePage: before } = this.panel;
    const index = pages.findIndex(({ itemId }) => itemId === before?.itemId);
    const activePage = Math.max(0, index);
    this.#keepingScroll(before, () => this.panel.setPages(pages, { activePage, silent: true }));
  }

  /** Moves the page in view one place up or down. */
  movePage(up: boolean, template: Template): void {
    const { pages, activePage } = this.panel;
    const from = pages.children.indexOf(activePage!);
    const to = up ? from - 1 : from + 1;
    if (!activePage || !pages.children[to]) {
      UI.ghostMsg("Page cannot be moved further.");
      return;
    }
    const others = template.pages.toSpliced(from, 1);
    template.set({ pages: others.toSpliced(to, 0, template.pages[from]), dirty: true });
    pages.move(activePage, to);
  }

  /** Asks, then removes the page in view with everything on it. */
  async removePage(template: Template): Promise<void> {
    const { pages, activePage } = this.panel;
    if (!activePage) return;
    if (template.pages.length < 2) {
      UI.ghostMsg("Cannot remove last page.");
      return;
    }
    const question = html`Delete "${activePage.caption}"?` + this.#tree.warningWithout([this.#tree.root]);
    if (!(await UI.confirmWarning("Confirm Delete", question))) return;
    const index = pages.children.indexOf(activePage);
    Templates.batch(() => {
      this.removeNodes(this.#tree.root.children, template);
      pages.remove(activePage);
      template.set({ pages: template.pages.toSpliced(index, 1), dirty: true });
      this.panel.setCard(Math.max(0, index - 1));
    });
  }

  /** Removes nodes, all below them, and what the template keeps for them. */
  removeNodes(nodes: readonly DesignNode[], template: Template): void {
    const removed = new Set(nodes.flatMap(withAllBelow));
    removed.delete(this.#tree.root);
    const itemIds = itemIdsGoneWith(removed, template);
    const keys = new Set(Array.from(removed, ({ ownKey }) => ownKey));
    const files = template.files.filter((file) => itemIds.has(file.key) && isMainFile(file));
    template.set({
      files: template.files.filter((file) => !files.includes(file)),
      lists: template.lists.filter(({ key }) => !itemIds.has(key)),
      attachments: template.attachments.map(({ filter, ...entry }) =>
        filter === undefined || keys.has(String(filter)) ? entry : { ...entry, filter },
      ),
    });
    void FileService.remove(files);
    this.#tree.remove([...removed]);
  }

  /** Places a node where its container lets it stand anywhere: below the one before it, unless a place is given. */
  updatePosition(node: DesignNode, x = 0, y = 0): void {
    if (node.parent?.configs.layout_type !== "absolute") return;
    node.configure(x && y ? { x, y } : this.#placeBelow(node.previousSibling));
  }

  /** Puts what was in a box before it let its components stand anywhere one below the other, and makes room for them. */
  placeChildren(box: DesignNode): void {
    const placed = box.children.filter(({ configs }) => !configs.x && !configs.y);
    for (const child of placed) this.updatePosition(child);
    const last = box.children.at(-1);
    if (!last || box.configs.height || !box.parent) return;
    box.configure({ height: snapToGrid(this.#placeBelow(last).y + HEADER_HEIGHT) });
  }

  /** Frames the components of these nodes and no others, and brings them into view. */
  highlightNodes(nodes: readonly DesignNode[]): void {
    this.#highlighted = new Set(nodes.map(({ itemId }) => itemId));
    this.#frame();
    this.#reveal();
    this.#awaitsReveal = this.#framed.length === 0;
  }

  /** A component was dragged to another size. */
  onDesignResize(component: Component, width: number, height: number): void {
    const size = { width: snapToGrid(width), height: snapToGrid(height) };
    component.set(size);
    this.#tree.nodeOf(designedId(component))?.configure(size);
    component.fire("afterresize");
    this.panel.inputs.onResized?.(component);
  }

  over({ load, clientX, clientY }: Carried): boolean {
    if (!(load instanceof RowLoad)) return false;
    this.#markDropBox(document.elementFromPoint(clientX, clientY)?.closest(".design-box"));
    return true;
  }

  leave(): void {
    this.#markDropBox(undefined);
  }

  drop(carried: Carried): void {
    const target = designedAt(this.panel.pages, carried);
    const [node] = (carried.load as RowLoad).records;
    if (target) this.panel.inputs.onTargetDrop?.(node, target, carried.clientX, carried.clientY);
  }

  #markDropBox(box: Element | null | undefined): void {
    if (box === this.#dropBox) return;
    this.#dropBox?.removeAttribute("data-drop-box");
    box?.setAttribute("data-drop-box", "");
    this.#dropBox = box;
  }

  /** Written past React, so that a selection draws nothing anew. */
  #frame(): void {
    const { activePage } = this.panel;
    for (const element of this.#framed) element.removeAttribute("data-selected");
    this.#framed = activePage?.element ? elementsOf(activePage, this.#highlighted) : [];
    for (const element of this.#framed) element.setAttribute("data-selected", "");
  }

  /** The page that `replace` shows is scrolled and framed as the one before, from its first picture on. */
  #keepingScroll(before: Component | undefined, replace: () => void): void {
    const { scrollLeft: left = 0, scrollTop: top = 0 } = before?.element ?? {};
    if (before?.element || !before) this.#scrolled = { left, top };
    replace();
    const after = this.panel.activePage;
    const restore = () => {
      after?.element?.scrollTo(this.#scrolled);
      this.#frame();
      if (this.#awaitsReveal) this.#reveal();
    };
    after?.on("afterrender", async () => {
      restore();
      await painted(); // tables and grids have their height only once they are measured
      if (after.isDestroyed) return;
      restore();
      this.#awaitsReveal = false;
    });
  }

  #reveal(): void {
    this.#framed.at(-1)?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }

  get #tree(): DesignTree {
    const tree = this.panel.inherited("inspector");
    if (!tree) throw new Error("There is no designer around the form panel.");
    return tree;
  }

  #placeBelow(node: DesignNode | undefined): Place {
    if (!node) return { x: 10, y: 10 };
    const height = this.panel.pages.down({ itemId: node.itemId })?.element?.offsetHeight ?? 0;
    return { x: Number(node.configs.x) || 0, y: (Number(node.configs.y) || 0) + height + GAP };
  }
}

/** A component that was pasted with its identity shares its item id, and goes on needing what is kept under that. */
function itemIdsGoneWith(removed: ReadonlySet<DesignNode>, { pages }: Template): Set<string> {
  const uses = new Map<string, number>();
  const count = (itemId: string, by: number) => uses.set(itemId, (uses.get(itemId) ?? 0) + by);
  for (const itemId of walkPages(pages, ({ itemId }) => itemId)) count(itemId, 1);
  for (const { itemId } of removed) count(itemId, -1);
  return new Set([...uses].filter(([, left]) => left <= 0).map(([itemId]) => itemId));
}

function withAllBelow(node: DesignNode): DesignNode[] {
  return [node, ...node.children.flatMap(withAllBelow)];
}

function isMainFile({ property = "src" }: FileRef): boolean {
  return property === "src";
}
