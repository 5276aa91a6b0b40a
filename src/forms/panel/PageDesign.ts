import type { PageComponent } from "../../base/templates/PageComponent";
import { html } from "../../base/text/html";
import type { FileRef } from "../../data/files/FileRef";
import { FileService } from "../../data/files/FileService";
import type { Template } from "../../data/templates/Template";
import type { Component } from "../../ui/Component";
import { componentAt } from "../../ui/components/componentAt";
import { type Carried, type DropPlace, dropPlace } from "../../ui/gestures/carry";
import { RowLoad } from "../../ui/grid/drag/RowDrop";
import { painted } from "../../ui/painted";
import { UI } from "../../ui/UI";
import type { DesignNode, DesignTree } from "./DesignTree";
import { designGestures } from "./designGestures";
import { designStep } from "./designStep";
import type { PanelController } from "./PanelController";

/** What stays free between a new component and the one above it. */
const GAP = 9;

/** What the designer does with the pages in a form panel. Nodes that are dropped on them are handed to the designer. */
export class PageDesign implements DropPlace {
  constructor(readonly panel: PanelController) {}

  /** For the `ref` of what holds the pages. */
  readonly drawnIn = (body: HTMLElement | null): (() => void) | undefined => {
    if (!body) return undefined;
    const ends = [dropPlace(body, this), designGestures(body, this.panel)];
    return () => ends.forEach((end) => void end());
  };

  /** Shows a page in place of the one with its item id, scrolled as that was, or as a new one at the end. */
  async refreshPage(page: PageComponent): Promise<void> {
    const { pages } = this.panel;
    const before = pages.children.find(({ itemId }) => itemId === page.itemId);
    const index = before ? pages.children.indexOf(before) : pages.children.length;
    const { scrollLeft = 0, scrollTop = 0 } = before?.element ?? {};
    if (before) pages.remove(before);
    const after = pages.insert(index, page);
    this.panel.setCard(after, { silent: true });
    await painted();
    after.element?.scrollTo(scrollLeft, scrollTop);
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
    const question = html`Delete "${activePage.caption}"?`;
    if (!(await UI.confirmWarning("Confirm Delete", question))) return;
    const index = pages.children.indexOf(activePage);
    this.removeNodes(this.#tree.root.children, template);
    this.panel.setCard(index === 0 ? 1 : index - 1);
    pages.remove(activePage);
    template.set({ pages: template.pages.toSpliced(index, 1), dirty: true });
  }

  /** Removes nodes, all below them, and what the template keeps for them. */
  removeNodes(nodes: readonly DesignNode[], template: Template): void {
    const removed = new Set(nodes.flatMap(withAllBelow));
    removed.delete(this.#tree.root);
    const itemIds = new Set(Array.from(removed, ({ itemId }) => itemId));
    const keys = new Set(Array.from(removed, ({ key }) => key));
    const files = template.files.filter((file) => itemIds.has(file.key) && isMainFile(file));
    template.set({
      files: template.files.filter((file) => !files.includes(file)),
      lists: template.lists.filter(({ key }) => !itemIds.has(key)),
      attachments: template.attachments.map(({ filter, ...entry }) =>
        filter === undefined || keys.has(String(filter)) ? entry : { ...entry, filter },
      ),
    });
    void FileService.remove(files);
    for (const node of removed) this.#tree.remove(node);
  }

  /** Places a node where its container lets it stand anywhere: below the one before it, unless a place is given. */
  updatePosition(node: DesignNode, x = 0, y = 0): void {
    if (node.parent?.configs.layout_type !== "absolute") return;
    node.configure(x && y ? { x, y } : this.#placeBelow(node.previousSibling));
  }

  highlightNodes(nodes: readonly DesignNode[]): void {
    for (const { itemId } of nodes) this.panel.highlightComponent(itemId);
  }

  /** A component was dragged to another size. */
  onDesignResize(component: Component, width: number, height: number): void {
    const { itemId } = component;
    if (!itemId) return;
    const size = { width: toStep(width), height: toStep(height) };
    component.set(size);
    this.#tree.find(itemId)?.configure(size);
    component.fire("afterresize", component);
  }

  over({ load }: Carried): boolean {
    return load instanceof RowLoad;
  }

  drop({ load, clientX, clientY }: Carried): void {
    const target = componentAt(this.panel.pages, document.elementFromPoint(clientX, clientY));
    const [node] = (load as RowLoad).records;
    if (target) this.panel.inputs.onTargetDrop?.(node, target, clientX, clientY);
  }

  get #tree(): DesignTree {
    const tree = this.panel.inherited("inspector");
    if (!tree) throw new Error("There is no designer around the form panel.");
    return tree;
  }

  #placeBelow(node: DesignNode | undefined): { x: number; y: number } {
    if (!node) return { x: 10, y: 10 };
    const height = this.panel.pages.down({ itemId: node.itemId })?.element?.offsetHeight ?? 0;
    return { x: Number(node.configs.x) || 0, y: (Number(node.configs.y) || 0) + height + GAP };
  }
}

function withAllBelow(node: DesignNode): DesignNode[] {
  return [node, ...node.children.flatMap(withAllBelow)];
}

function isMainFile({ property = "src" }: FileRef): boolean {
  return property === "src";
}

function toStep(length: number): number {
  return Math.max(0, Math.round(length / designStep) * designStep);
}
