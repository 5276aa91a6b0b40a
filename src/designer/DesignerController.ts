import { reaction } from "mobx";
import { whenPageHides } from "../base/page/whenPageHides";
import type { Entity } from "../base/records/Entity";
import { copyPages } from "../base/templates/copyPages";
import type { PageComponent } from "../base/templates/PageComponent";
import { walkPages } from "../base/templates/walkPages";
import { autoId } from "../base/values/ids";
import { app } from "../core/app";
import { Form } from "../data/documents/Form";
import type { Template } from "../data/templates/Template";
import { TemplateService } from "../data/templates/TemplateService";
import { Templates } from "../data/templates/Templates";
import { designedId } from "../forms/panel/designedComponents";
import { moveStep, snapToGrid } from "../forms/panel/designStep";
import type { Place } from "../forms/panel/PageDesign";
import { PanelController } from "../forms/panel/PanelController";
import { showAttachments } from "../forms/runtime/capture/showAttachments";
import { formController } from "../forms/runtime/FormController";
import type { Component } from "../ui/Component";
import { pageSize } from "../ui/pageSize";
import { type AnyController, ViewController } from "../ui/screens";
import { containers } from "./catalog/componentCatalog";
import { FormEditorNode, outermost } from "./page/FormEditorNode";
import { followConverted, followReferences } from "./page/followReferences";
import { PageTree } from "./page/PageTree";
import { PropertiesController } from "./properties/PropertiesController";
import { FormEditorController } from "./structure/FormEditorController";

export type EditorAlias =
  `vexo-design-${"title" | "calculations" | "conditionalstyles" | "defaultdata" | "translations"}`;

/** Where the canvas is no narrower, its bar is whole: the user can always leave. */
export const LEAST_CANVAS = 280;
/** The least width at which a page can be worked on. */
const CANVAS_WIDTH = 460;

/** Keeps three things in step: the template, the tree of the page in view, and the living form that shows it. */
export class DesignerController extends ViewController<{ template: Template }> {
  readonly template = this.inputs.template;
  readonly tree = new PageTree(this.template);
  override readonly model = { inspector: this.tree };
  readonly properties = new PropertiesController(this);
  readonly editor = new FormEditorController(this);
  readonly canvas: PanelController;
  /** The stored pages that the canvas shows. */
  readonly #shown = new WeakSet<PageComponent>();

  constructor(inputs: { template: Template }, parent?: AnyController) {
    super(inputs, parent);
    const { template } = this;
    const form = new Form({ templateId: template.templateId });
    this.#notePages();
    void formController.setup("design", form, template);
    app.on("backbutton", () => this.#keepTyped(), this.ended); // runs before the canvas leaves
    whenPageHides(() => this.#keepTyped(), { first: true, until: this.ended });
    this.canvas = new PanelController(
      {
        mode: "design",
        form,
        template,
        pages: [],
        onCardChange: (index) => this.#onCardChange(index),
        onPick: (component) => this.selectNode(component),
        onDragged: (...drag) => this.onDrag(...drag),
        onResized: (component) => this.#afterResizeNode(component),
        onTargetDrop: (...drop) => this.onTargetDrop(...drop),
      },
      this,
    );
    if (template.pages.length === 0) this.addNewPage();
    else this.canvas.setPages(copyPages(template.pages));
    this.#keepRoomForCanvas();
    this.#takeTurns();
    this.#followOtherTabs();
    this.whenEnded(() => this.#leave());
  }

  /**
   * Changes the page tree, then stores the page and shows it anew, all with one write to the device. Work that
   * returns false has changed nothing. `schema` says that data keys, names or flags are others now.
   */
  changePage(work: () => unknown, { schema = false, redraw = true } = {}): void {
    Templates.batch(() => {
      if (work() === false) return;
      const page = this.#savePage();
      if (schema) this.#updateSchema();
      if (schema && redraw) formController.initCalculationEngine();
      if (redraw) this.canvas.design.refreshPage(copyPages([page])[0]);
      this.properties.refresh();
    });
  }

  /** Brings the schema up to date. What names a field that was cut waits for it to be pasted. */
  updateProperties(): void {
    const { template } = this;
    template.updateProperties(template.lastIds.data?.map(({ id }) => id));
  }

  addNewPage(): void {
    this.changePage(() => {
      this.tree.startPage(`Page ${this.canvas.pages.children.length + 1}`);
      this.editor.select([this.tree.root]);
    });
  }

  /** What was named on the page can live on elsewhere. */
  async removePage(): Promise<void> {
    const { template } = this;
    const { pages } = template;
    await this.canvas.design.removePage(template);
    if (template.pages === pages) return;
    Templates.batch(() => {
      template.set(followReferences(template, pages, template.pages));
      this.updateProperties();
      formController.initCalculationEngine();
    });
  }

  rename(name: string): void {
    if (name && name !== this.template.name) this.template.set({ name, dirty: true });
  }

  /** Opens the editor of a part of the template. The canvas follows what has changed there. */
  async openWindow(alias: EditorAlias): Promise<void> {
    const { template } = this;
    this.updateProperties();
    const { calculations, conditionalStyles } = template;
    await this.open(alias, { template });
    const isSame = calculations === template.calculations && conditionalStyles === template.conditionalStyles;
    if (isSame || this.ended.aborted) return;
    formController.initCalculationEngine();
    formController.current?.followNews();
    this.canvas.design.refreshAll(copyPages(template.pages));
  }

  async openAttachments(): Promise<void> {
    this.updateProperties();
    if (formController.current) await showAttachments(formController.current);
  }

  /** Selects the node of a component, or of the nearest one around it that has a node. */
  selectNode(component: Component): void {
    const [nearest] = this.#nodesAround(component);
    if (!nearest) this.editor.select([]);
    else if (!this.editor.selected.includes(nearest.node)) this.editor.select([nearest.node]);
  }

  /** A component that is selected takes all selected ones along, by the same offset. */
  onDrag(component: Component, to: Place, from: Place, keys: Parameters<typeof moveStep>[0]): void {
    const dragged = this.tree.nodeOf(designedId(component));
    if (!dragged) return;
    const [byX, byY] = (["x", "y"] as const).map((axis) => snapToGrid(to[axis], moveStep(keys)) - from[axis]);
    const { selected } = this.editor;
    const nodes = selected.includes(dragged) ? outermost(selected) : [dragged];
    const places = new Map<string | undefined, Place>();
    const move = () => {
      for (const node of nodes.filter(({ parent }) => parent?.configs.layout_type === "absolute")) {
        const place = { x: (Number(node.configs.x) || 0) + byX, y: (Number(node.configs.y) || 0) + byY };
        node.configure(place);
        places.set(node.itemId, place);
      }
      for (const each of this.canvas.activePage?.all() ?? []) {
        const place = places.get(designedId(each));
        if (place) each.set(place);
      }
    };
    this.changePage(move, { redraw: false });
  }

  /** Adds a copy of a dropped row to the box under the pointer. A table or a group takes what no box can. */
  onTargetDrop(row: Entity, target: Component, clientX: number, clientY: number): void {
    if (!(row instanceof FormEditorNode)) return;
    const around = this.#nodesAround(target);
    const box = around.find(({ node }) => containers.includes(node.xtype));
    const receiver = box?.node.accepts(row) ? box : (around.find(({ node }) => node.accepts(row)) ?? box);
    if (!receiver?.node.isAllowedDrop(row)) return;
    const { x, y } = placeIn(receiver.component, clientX, clientY);
    this.changePage(() => {
      const data = row.getTreeConfigs();
      const node = this.tree.insertNode(data, { under: receiver.node });
      this.tree.nameEachOther([[data, node]]);
      this.canvas.design.updatePosition(node, x, y);
      this.editor.select([node]);
    });
  }

  #savePage(): PageComponent {
    const page = this.tree.serializeTree();
    const { pages } = this.template;
    const index = pages.findIndex(({ itemId }) => itemId === page.itemId);
    const changed = index < 0 ? [...pages, page] : pages.with(index, page);
    this.#shown.add(page);
    this.template.set({ pages: changed, ...followReferences(this.template, pages, changed), dirty: true });
    return page;
  }

  #updateSchema(): void {
    this.updateProperties();
    this.template.set(followConverted(this.template));
  }

  #notePages(): void {
    const { pages } = this.template;
    // Tree and canvas know each other's components by these.
    walkPages(pages, (component) => (component.itemId ??= autoId(true)));
    for (const page of pages) this.#shown.add(page);
  }

  /** Shows what another tab has stored, or a synchronization: the next change here would undo it. */
  #followOtherTabs(): void {
    const follow = (pages: readonly PageComponent[]) => {
      if (pages.every((page) => this.#shown.has(page))) return;
      const selected = this.editor.selected.map(({ itemId }) => itemId);
      this.#notePages();
      formController.initCalculationEngine();
      this.canvas.design.refreshAll(copyPages(pages));
      const { pages: shown, activePage } = this.canvas;
      if (activePage) this.#onCardChange(shown.children.indexOf(activePage));
      const nodes = selected.flatMap((itemId) => this.tree.nodeOf(itemId) ?? []);
      if (nodes.length) this.editor.select(nodes);
    };
    const { template } = this;
    reaction(
      () => ({ pages: template.pages, lastChange: template.lastChange }),
      ({ pages, lastChange }, before) => {
        follow(pages);
        // An upload there has freed the template, which is still being changed here.
        if (lastChange !== before.lastChange && !template.lockedBy)
          void this.attempt(() => TemplateService.lock(template));
      },
      { signal: this.ended },
    );
  }

  #onCardChange(index: number): void {
    Templates.batch(() => {
      this.tree.deserializeTree(this.template.pages[index]);
      this.editor.select([this.tree.root]);
    });
  }

  #afterResizeNode(component: Component): void {
    this.changePage(() => this.selectNode(component), { redraw: false });
  }

  /** The component and those around it, as far as the tree has a node for them; from the inside out. */
  #nodesAround(component: Component | undefined): { component: Component; node: FormEditorNode }[] {
    if (!component) return [];
    const node = this.tree.nodeOf(designedId(component));
    return [...(node ? [{ component, node }] : []), ...this.#nodesAround(component.owner)];
  }

  /** Where the data columns would crush the canvas, the properties give way for as long as those are shown. */
  #keepRoomForCanvas(): void {
    const { editor, properties } = this;
    let gaveWay = false;
    const follow = (showsData: boolean) => {
      const room = pageSize.width - editor.region.size - properties.region.size;
      const givesWay = showsData && room < CANVAS_WIDTH && !properties.region.collapsed;
      if (givesWay || gaveWay) properties.region.toggle(givesWay);
      gaveWay = givesWay;
    };
    reaction(() => editor.advancedDataColumnsVisible, follow, { fireImmediately: true, signal: this.ended });
  }

  /** Where a page has no room for both side panels, the one that was opened last takes the other's place. */
  #takeTurns(): void {
    const regions = [this.editor.region, this.properties.region];
    const needed = regions.reduce((sum, { min }) => sum + min, LEAST_CANVAS);
    for (const region of regions) {
      const needsPlace = () => !region.collapsed && pageSize.width < needed;
      const take = (needsIt: boolean) => {
        if (needsIt) regions.find((other) => other !== region)?.toggle(true);
      };
      reaction(needsPlace, take, { fireImmediately: true, signal: this.ended });
    }
  }

  #keepTyped(): void {
    this.editor.inspector.editing.flush();
    this.properties.sheet.grid.editing.flush();
  }

  /** A changed template stays locked until it is uploaded. */
  async #leave(): Promise<void> {
    await Promise.resolve(); // editors that are still open end after this, and store what they hold
    const { template } = this;
    this.updateProperties();
    if (!template.dirty && !template.phantom) await TemplateService.unlock(template);
  }
}

/** A point of the screen, measured from the corner of the element that holds a box's children. */
function placeIn({ element }: Component, clientX: number, clientY: number): Place {
  const body = Array.from(element?.children ?? []).find(
    (child) => getComputedStyle(child).position === "relative",
  );
  const { left = 0, top = 0 } = (body ?? element)?.getBoundingClientRect() ?? {};
  return { x: Math.max(1, Math.round(clientX - left)), y: Math.max(1, Math.round(clientY - top)) };
}
