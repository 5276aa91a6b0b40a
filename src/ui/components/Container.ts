import { createAtom, runInAction } from "mobx";
import { removeWhere } from "../../base/values/removeWhere";
import {
  Component,
  type ComponentEvents,
  componentHooks,
  createStored,
  optional,
  registerType,
  type Settings,
  settings,
} from "../Component";

/** A component as a template describes it, or one that is made already. */
export type Item = Component | (Readonly<Settings> & { xtype?: string });

/** Calls `fill`, which makes the parts of a container, and does what has to be done around that. */
type Maker = (fill: () => void) => void;

const containerSettings = {
  items: [] as readonly Item[],
  /** Stand at its edges, outside its layout: each says by `dock` at which. */
  dockedItems: [] as readonly Item[],
  /** The type of items that name none. */
  defaultType: "container",
  /** Settings of all items, unless an item has its own. */
  defaults: optional<Readonly<Settings>>(),
  layout: optional<string | Readonly<Settings>>(),
};

export interface ContainerEvents extends ComponentEvents {
  add: [child: Component, index: number];
  remove: [child: Component, index: number];
}

/** Holds other components, drawn or not. */
export class Container extends settings(containerSettings, Component) {
  declare readonly emits: ContainerEvents;

  #docked: readonly Component[] = [];
  readonly #children: Component[] = [];
  readonly #order = createAtom("children");
  /** Makes the parts when they are needed; absent once they are made. */
  #maker: Maker | undefined;

  override get children(): readonly Component[] {
    this.makeParts();
    this.#order.reportObserved();
    return this.#children;
  }

  get docked(): readonly Component[] {
    this.makeParts();
    return this.#docked;
  }

  override get parts(): readonly Component[] {
    return this.docked.length > 0 ? [...this.children, ...this.docked] : this.children;
  }

  override get isDeferred(): boolean {
    this.#order.reportObserved();
    return this.#maker !== undefined;
  }

  override init(): void {
    if (!this.#maker) this.#fill();
    super.init();
  }

  /** Before `init`: has the container's parts made only when they are needed. */
  defer(maker: Maker): void {
    this.#maker = maker;
  }

  override makeParts(): void {
    const maker = this.#maker;
    if (!maker) return;
    this.#maker = undefined;
    maker(() => this.#fill());
  }

  add(item: Item): Component {
    return this.insert(this.children.length, item);
  }

  /** Puts a component in at a place. One that is made already keeps its state. */
  insert(index: number, item: Item): Component {
    this.makeParts();
    const child = this.#made(item);
    this.#children.splice(index, 0, child);
    this.#order.reportChanged();
    this.fire("add", child, index);
    return child;
  }

  /** Takes a component out and destroys it, unless it is to be put in again. */
  remove(child: Component, destroy = true): void {
    const index = this.#children.indexOf(child);
    if (index < 0) return;
    this.#children.splice(index, 1);
    this.#order.reportChanged();
    this.fire("remove", child, index);
    if (destroy) child.destroy();
  }

  /** Moves a component to another place without taking it out of the page's state. */
  move(child: Component, index: number): void {
    removeWhere(this.#children, (other) => other === child);
    this.#children.splice(index, 0, child);
    this.#order.reportChanged();
  }

  override flush(): void {
    if (!this.isDeferred) super.flush();
  }

  override destroy(): void {
    this.#maker = undefined;
    super.destroy();
  }

  #fill(): void {
    runInAction(() => {
      this.#docked = this.dockedItems.map((item) => this.#made(item));
      for (const child of this.items.map((item) => this.#made(item))) this.#children.push(child);
      this.#order.reportChanged();
    });
  }

  #made(item: Item): Component {
    if (item instanceof Component) return item;
    const { xtype = this.defaultType, ...given } = item;
    const all = this.defaults ? { ...this.defaults, ...given } : given;
    try {
      return createStored(xtype, all, this);
    } catch (error) {
      const standIn = componentHooks.brokenType?.(xtype, error);
      if (!standIn) throw error;
      return createStored(standIn, all, this);
    }
  }
}

registerType("container", Container);

declare module "./types" {
  interface ComponentTypes {
    container: typeof Container;
  }
}
