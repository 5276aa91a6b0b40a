/*
 * Runs `PageDesign` through a real `PanelController` in design mode, on a template with three
 * empty pages. `TestNode` and `Designer` take the place of the designer's tree, and spies replace
 * the messages and the question to the user. Each test calls `design()`, which sets the shared
 * `panel`, and then compares the template, the drawn pages and the nodes, which have to change
 * together. After each test the panel is ended and the shared form controller reset.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { PageComponent } from "../../base/templates/PageComponent";
import { Form } from "../../data/documents/Form";
import { Template } from "../../data/templates/Template";
import type { Component, Settings } from "../../ui/Component";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { formController } from "../runtime/FormController";
import type { DesignNode, DesignTree } from "./DesignTree";
import { PanelController } from "./PanelController";

/** A node as a designer would keep it. */
class TestNode implements DesignNode {
  children: TestNode[] = [];
  parent: TestNode | undefined;

  constructor(
    readonly itemId: string,
    public configs: Settings = {},
    readonly ownKey?: string,
  ) {}

  /**
   * The first child looks up index -1 and gets undefined, as does a node without a parent;
   * `updatePosition` then starts at the top of the box.
   */
  get previousSibling(): TestNode | undefined {
    return this.parent?.children[this.parent.children.indexOf(this) - 1];
  }

  /**
   * Merges into the same object: settings that aren't named stay as they were.
   */
  configure(changes: Settings): void {
    Object.assign(this.configs, changes);
  }

  /**
   * Links both ways, since `updatePosition` needs the parent and removal the children. Returning
   * the node lets a tree be written as one nested expression.
   */
  add(...nodes: TestNode[]): this {
    this.children.push(...nodes);
    for (const node of nodes) node.parent = this;
    return this;
  }
}

/**
 * `PageDesign` asks for its tree with `inherited("inspector")` and throws if there is none, so the
 * model has to use this very name.
 */
class Designer extends ViewController {
  override readonly model: { inspector: DesignTree };

  constructor(root: TestNode) {
    super(undefined);
    // Walks the tree anew at each call, parents before children, and so sees what was added or
    // removed since.
    const all = (node: TestNode): TestNode[] => [node, ...node.children.flatMap(all)];
    this.model = {
      inspector: {
        root,
        nodeOf: (itemId) => all(root).find((node) => node.itemId === itemId),
        warningWithout: () => "",
        // Takes one node or a list. The nodes are collected before any list is filtered, so
        // removing a parent doesn't hide its children from the loop. The root is in no list and
        // stays.
        remove(nodes) {
          for (const node of all(root))
            node.children = node.children.filter((child) => ![nodes].flat().includes(child));
        },
      },
    };
  }
}

const clock = new ManualClock();
const ghost = vi.spyOn(UI, "ghostMsg").mockReturnValue();
/**
 * Answers yes to every question, so that `removePage` goes through.
 */
const confirm = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
let panel: PanelController;

beforeEach(() => setClock(clock));
afterEach(async () => {
  panel.end();
  // The promise is taken now but awaited only after the clock has moved: anything in the reset
  // that waits on this clock would otherwise never finish.
  const isFree = formController.reset();
  await clock.advance(300);
  await isFree;
  setClock();
});

const pageOf = (itemId: string, ...items: PageComponent[]) => ({
  xtype: "page",
  itemId,
  caption: itemId,
  items,
});

/**
 * The form controller is set up before the panel is made, because the panel's constructor takes
 * the current open form from it.
 */
function design(root = new TestNode("_a"), settings: object = {}) {
  const pages = ["_a", "_b", "_c"].map((itemId) => pageOf(itemId));
  const template = new Template({ pages, ...settings });
  const form = new Form({});
  void formController.setup("design", form, template);
  const inputs = { mode: "design", form, template, pages, onCardChange: vi.fn() } as const;
  panel = new PanelController(inputs, new Designer(root) as AnyController);
  // The constructor already shows page 0 and reports it; that call is cleared, so the tests see
  // only later ones.
  inputs.onCardChange.mockClear();
  return { template, design: panel.design, shown: inputs.onCardChange };
}

/**
 * One string shows both which pages are there and their order.
 */
const idsOf = (pages: readonly (Component | PageComponent)[]) => pages.map(({ itemId }) => itemId).join("");

test("a page is drawn anew in its place, or comes at the end, without a word to the designer", () => {
  const { design: pages, shown } = design();
  const before = panel.pages.children[1];
  pages.refreshPage(pageOf("_b", { xtype: "label", text: "New" }));
  expect(before.isDestroyed).toBe(true);
  expect(panel.activePage).toBe(panel.pages.children[1]);
  expect(panel.activePage?.children).toHaveLength(1);
  // No page has this id, so the index falls back to the number of pages, 3, and the new one goes
  // to the end.
  pages.refreshPage(pageOf("_d"));
  expect([idsOf(panel.pages.children), panel.activePage?.itemId]).toEqual(["_a_b_c_d", "_d"]);
  expect(shown).not.toHaveBeenCalled();
});

test("a page moves until it comes to an end, and its template with it", () => {
  const { design: pages, template } = design();
  // From index 0 up leads to -1, where there is no page: the message is shown and the template
  // stays untouched.
  pages.movePage(true, template);
  expect(ghost).toHaveBeenLastCalledWith("Page cannot be moved further.");
  expect(template.dirty).toBe(false);
  const moved = panel.activePage;
  // Two steps take the page from 0 to 2, by way of `_b_a_c`. The same component is moved, not made
  // anew, so it stays active.
  pages.movePage(false, template);
  pages.movePage(false, template);
  expect([idsOf(template.pages), idsOf(panel.pages.children)]).toEqual(["_b_c_a", "_b_c_a"]);
  expect([panel.activePage, moved?.isDestroyed, template.dirty]).toEqual([moved, false, true]);
});

test("with a page goes all that the template keeps for it, but never the last page", async () => {
  // The root stands for the page itself, so removal takes `_box` and, below it, `_photo`. Only
  // `_photo` has an own key, which the first attachment filters by.
  const root = new TestNode("_a").add(new TestNode("_box").add(new TestNode("_photo", {}, "photo")));
  const { design: pages, template } = design(root, {
    files: [{ key: "_photo" }, { key: "_photo", property: "canvasSrc" }, { key: "_other" }],
    lists: [{ key: "_box" }, { key: "_other" }],
    attachments: [
      { name: "A", filter: "photo" },
      { name: "B", filter: "other" },
    ],
  });
  await pages.removePage(template);
  expect(confirm).toHaveBeenCalledWith("Confirm Delete", 'Delete "_a"?');
  expect(root.children).toEqual([]);
  // Both entries share a key, but only the one without a `property` counts as the main file,
  // `src`, and goes.
  expect(template.files).toEqual([{ key: "_photo", property: "canvasSrc" }, { key: "_other" }]);
  expect(template.lists).toEqual([{ key: "_other" }]);
  // An attachment outlives the component it filters by and loses just the filter.
  expect(template.attachments).toEqual([{ name: "A" }, { name: "B", filter: "other" }]);
  expect([idsOf(template.pages), idsOf(panel.pages.children)]).toEqual(["_b_c", "_b_c"]);
  expect(panel.activePage?.itemId).toBe("_b");

  // This call leaves `_c` alone in the template; the next one is refused before anything is asked.
  await pages.removePage(template);
  await pages.removePage(template);
  expect(ghost).toHaveBeenLastCalledWith("Cannot remove last page.");
  expect(idsOf(template.pages)).toBe("_c");
});

test("new components stand below the one before, where they can stand anywhere", () => {
  const [first, second] = [new TestNode("_1"), new TestNode("_2")];
  const root = new TestNode("_a", { layout_type: "absolute" }).add(first, second);
  const { design: pages } = design(root);
  // A place counts only if both numbers are non-zero, so 0 and 40 are ignored and the first node
  // gets the default 10, 10.
  pages.updatePosition(first, 0, 40);
  // Below the first node: its y of 10, a height of 0 as nothing is drawn, and the gap of 9 make
  // 19.
  pages.updatePosition(second);
  expect([first.configs, second.configs]).toEqual([
    { x: 10, y: 10 },
    { x: 10, y: 19 },
  ]);
  pages.updatePosition(second, 200, 30);
  root.configure({ layout_type: "vbox" });
  // In a box that isn't `absolute` the call returns early, and the place set before remains.
  pages.updatePosition(second, 1, 1);
  expect(second.configs).toEqual({ x: 200, y: 30 });
});

test("a component that is dragged to another size takes a multiple of 10", () => {
  const node = new TestNode("_box");
  design(new TestNode("_a").add(node));
  const box = panel.pages.children[0] as Component;
  // The page's own component plays the box: with this item id its node is found, and both must end
  // up with the same size.
  box.set({ itemId: "_box" });
  box.fire("resized", 14, 15);
  expect([box.width, box.height, node.configs]).toEqual([10, 20, { width: 10, height: 20 }]);
  // Values snap to the nearest step, so -3 becomes 0 and 101 becomes 100, as 14 and 15 became 10
  // and 20 above.
  box.fire("resized", -3, 101);
  expect(node.configs).toEqual({ width: 0, height: 100 });
});
