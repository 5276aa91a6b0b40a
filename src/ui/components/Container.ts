import { observable, runInAction } from "mobx";
import { Component, createStored, optional, registerType, type Settings, settings } from "../Component";

/** A component as a template describes it, or one that is made already. */
export type Item = Component | (Readonly<Settings> & { xtype?: string });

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

/** Holds other components, drawn or not. */
export class Container extends settings(containerSettings, Component) {
  docked: readonly Component[] = [];
  readonly #children = observable.array<Component>([], { deep: false });

  override get children(): readonly Component[] {
    return this.#children;
  }

  override get parts(): readonly Component[] {
    return this.docked.length > 0 ? [...this.children, ...this.docked] : this.children;
  }

  override init(): void {
    this.docked = this.dockedItems.map((item) => this.#made(item));
    runInAction(() => this.#children.push(...this.items.map((item) => this.#made(item))));
    super.init();
  }

  add(item: Item): Component {
    return this.insert(this.#children.length, item);
  }

  /** Puts a component in at a place. One that is made already keeps its state. */
  insert(index: number, item: Item): Component {
    const child = this.#made(item);
    this.#children.splice(index, 0, child);
    this.fire("add", this, child, index);
    return child;
  }

  /** Takes a component out and destroys it, unless it is to be put in again. */
  remove(child: Component, destroy = true): void {
    const index = this.#children.indexOf(child);
    if (index < 0) return;
    this.#children.splice(index, 1);
    this.fire("remove", this, child, index);
    if (destroy) child.destroy();
  }

  /** Moves a component to another place without taking it out of the page's state. */
  move(child: Component, index: number): void {
    runInAction(() => {
      const others = this.#children.filter((other) => other !== child);
      this.#children.replace([...others.slice(0, index), child, ...others.slice(index)]);
    });
  }

  #made(item: Item): Component {
    if (item instanceof Component) return item;
    const { xtype = this.defaultType, ...given } = item;
    return createStored(xtype, { ...this.defaults, ...given }, this);
  }
}

registerType("container", Container);

declare module "./types" {
  interface ComponentTypes {
    container: typeof Container;
  }
}
