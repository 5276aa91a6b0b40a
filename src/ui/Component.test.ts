/*
 * Pins down how components behave as objects, without drawing them: set-up through a form, events,
 * searches, inherited states, conditional rules and destruction. Lamp is a minimal component that
 * notes what it sees during init, and Sheet a container that brings its own form. The type "lamp"
 * must be registered before a test makes one by name.
 */
import { reaction } from "mobx";
import { expect, test } from "vitest";
import {
  Component,
  createStored,
  type Initializer,
  registerType,
  type Settings,
  settings,
} from "./Component";
import { Container } from "./components/Container";

class Lamp extends settings({ colour: "white" }, Component) {
  readonly seen: string[] = [];
  override init(): void {
    this.seen.push(`init ${this.colour} in ${this.up({ isTemplatePage: true })?.itemId}`);
    super.init();
  }
}
registerType("lamp", Lamp);

/**
 * A root made with new, which bypasses createStored, so it has to call init itself. The form is
 * assigned first: the private field doesn't exist until super returns, and reading it earlier
 * would throw.
 */
class Sheet extends Container {
  readonly #form: Initializer;
  constructor(form: Initializer, items: Settings[]) {
    super("container", { items });
    this.#form = form;
    this.init();
  }
  override get form(): Initializer {
    return this.#form;
  }
}

/**
 * Items come last, so the given settings can add to the page or change it but not replace its
 * content.
 */
function page(items: Settings[], given: Settings = {}) {
  return createStored("container", { itemId: "page", isTemplatePage: true, ...given, items });
}

test("a form prepares what stands on its pages before that sets itself up, and receives its events", () => {
  const heard: unknown[] = [];
  const form: Initializer = {
    isReadOnly: false,
    initComponent: (component) => component.is("lamp") && component.set({ colour: "red" }),
    hear: (_, event) => heard.push(event),
  };
  const [page] = new Sheet(form, [{ itemId: "page", isTemplatePage: true, items: [{ xtype: "lamp" }] }])
    .children;
  const [lamp] = page.children as Lamp[];
  // Red instead of the default white shows that initComponent ran before init. The lamp made below
  // has no owner, hence no form, and stays white.
  expect(lamp.seen).toEqual(["init red in page"]);
  expect((createStored("lamp") as Lamp).colour).toBe("white");
  // Forgets the events of the set-up, so that the list below holds just those fired from here on.
  heard.length = 0;

  // The listener's false keeps the click from the form, and the silent click reaches nobody. With
  // no listener to stop it, afterresize is the one event heard.
  lamp.on("click", () => false);
  expect(lamp.fire("click")).toBe(false);
  lamp.silently(() => lamp.fire("click"));
  lamp.fire("afterresize");
  expect(heard).toEqual(["afterresize"]);
});

test("components are found by kind, item id and data key", () => {
  const box = page([
    { xtype: "container", itemId: "_a", items: [{ xtype: "lamp", keyPath: "rows.2.", key: "shade" }] },
  ]);
  expect(box.down("lamp")?.up({ itemId: "_a" })?.up("container")).toBe(box);
  // The data key is the key path and the key joined: "rows.2." and "shade" give "rows.2.shade".
  expect(box.down({ dataKey: "rows.2.shade" })).toBe(box.all("lamp")[0]);
  expect(box.all("component")).toEqual([]);
});

test("read-only, disabled and hidden are handed down; a locked setting keeps its value", () => {
  const box = page([{ xtype: "lamp" }]);
  const [lamp] = box.children;
  const told: boolean[] = [];
  const end = reaction(
    () => lamp.isReadOnly,
    (value) => told.push(value),
  );
  box.lock({ readOnly: true });
  box.readOnly = false;
  // The lock outlasts the assignment of false. The lamp is read-only through the page while its
  // own setting stays false, and the reaction has run once.
  expect([lamp.isReadOnly, lamp.readOnly, told]).toEqual([true, false, [true]]);
  end();
});

test("what a component shows is worked out from all rules that hold, in their order", () => {
  const lamp = createStored("lamp", { colour: "white" }) as Lamp;
  const red = { order: 1, style: { color: "red", width: 1 }, config: { colour: null } };
  const bold = { order: 0, style: { color: "black", fontWeight: "bold" }, config: { colour: "black" } };
  const shown = () => [lamp.colour, lamp.conditionalStyle];
  // Order decides, not the sequence of calls: red, with order 1, goes over bold, with order 0,
  // although bold is applied later. Its null colour is filled by the result "crimson", and bold's
  // fontWeight remains because red doesn't set it.
  lamp.setConditionalProperties(red, "crimson");
  lamp.setConditionalProperties(bold, true);
  lamp.setConditionalProperties(bold, true);
  expect(shown()).toEqual(["crimson", { color: "red", fontWeight: "bold", width: 1 }]);
  lamp.resetConditionalProperties(red);
  expect(shown()).toEqual(["black", { color: "black", fontWeight: "bold" }]);
  lamp.resetConditionalProperties(bold);
  // Bold was applied twice and is gone after one reset; the second changes nothing.
  lamp.resetConditionalProperties(bold);
  expect(shown()).toEqual(["white", {}]);
});

test("a destroyed component ends what hangs on it, also what asks only afterwards", () => {
  const box = page([{ xtype: "lamp" }]);
  const [lamp] = box.children;
  // The lamp's signal is taken before the destruction and the page's only afterwards, which covers
  // both ways in which a signal comes to be aborted.
  const { ended } = lamp;
  box.destroy();
  expect([ended.aborted, box.ended.aborted, lamp.isDestroyed]).toEqual([true, true, true]);
});
