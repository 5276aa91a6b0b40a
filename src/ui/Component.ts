import { _isComputingDerivation, createAtom, type IAtom } from "mobx";
import { Emitter } from "../base/events/Emitter";
import type { ComponentEvents, EventArguments } from "./components/ComponentEvents";
import { type ConditionalRule, ConditionalRules } from "./components/ConditionalRules";
import { Configurable, optional, type Settings, settings } from "./components/Configurable";
import {
  type ComponentClass,
  type ComponentOf,
  type ComponentTypes,
  type SettingsOf,
  typeOf,
} from "./components/types";

export type { ComponentEvents } from "./components/ComponentEvents";
export type { ConditionalRule } from "./components/ConditionalRules";
export { optional, type Settings, settings } from "./components/Configurable";
export {
  type ComponentClass,
  type ComponentOf,
  type ComponentTypes,
  registerType,
  type SettingsOf,
} from "./components/types";

/** Where the application steps in when components are made. */
export const componentHooks: {
  /** The type that stands in for one that isn't registered. Without it, such a component can't be made. */
  unknownType?: (type: string) => string;
  /** The type that stands in for a component whose settings don't fit together. Without it, what holds it fails, too. */
  brokenType?: (type: string, error: unknown) => string;
} = {};

/** What a form does with everything that stands on its pages. */
export interface Initializer {
  /** The form is only shown: what its components report changes nothing. */
  readonly isReadOnly: boolean;
  /** Called before a component sets itself up: what it sets is as if the component had been given it. */
  initComponent(component: Component): void;
  /** Receives every event that no listener of the component itself has stopped. Returning false stops it, too. */
  hear(component: Component, event: string, args: readonly unknown[]): unknown;
}

/** What a search asks for: the name of a type, values of settings, or a test. */
export type Wanted = string | Readonly<Settings> | ((component: Component) => boolean);

const common = {
  itemId: optional<string>(),
  /** The component's own part of the data key. */
  key: optional<string>(),
  hidden: false,
  disabled: false,
  readOnly: false,
  cls: optional<string>(),
  style: optional<Readonly<Settings> | string>(),
  width: optional<number | string>(),
  height: optional<number | string>(),
  tooltip: optional<string>(),
  /** Styles of the rules that hold now, for what shows its content. */
  conditionalStyle: {} as Readonly<Settings>,
};

/** Settings on which everything in a container depends, too. */
const handedDown = new Set(["readOnly", "disabled", "hidden", "layout"]);
/** What a search may ask for, too, although it isn't a setting. */
const derived = new Set(["dataKey", "keyPath"]);
let lastId = 0;

/**
 * Base of everything that a form page, a window or a grid cell holds: an object first, and a picture only
 * while it is shown. It is made by `create`. Its class's own members don't exist yet in a base constructor:
 * what needs them belongs into `init`.
 */
export class Component extends settings(common, Configurable) {
  static readonly isFormField: boolean = false;
  /** For the compiler alone: the events of the class, with their arguments. */
  declare readonly emits: ComponentEvents;

  readonly id = `c${++lastId}`;
  /** The component's topmost element, while it is drawn. */
  element: HTMLElement | undefined;
  /** Whether the component has ever been drawn. */
  wasDrawn = false;
  /** The component that the last rule linked to this one. */
  linkedComponent: Component | undefined;

  #ready = false;
  #quiet = 0;
  #events: Emitter<Record<string, never[]>> | undefined;
  #end: AbortController | undefined;
  #destroyed = false;
  #rules: ConditionalRules | undefined;
  #handedDown: IAtom | undefined;

  constructor(
    readonly type: string,
    given: Readonly<Settings> = {},
    readonly owner?: Component,
  ) {
    super(given);
  }

  /** Sets the component up, once it has all its settings. */
  init(): void {
    this.#ready = true;
  }

  /** The form on whose pages the component stands, if it stands on any. */
  get form(): Initializer | undefined {
    return this.owner?.form;
  }

  /** Whether the component has been set up: before that, settings are only kept. */
  get isReady(): boolean {
    return this.#ready;
  }

  /** What stands before the component's own key: empty, or the rows that it lies in, as "rows.2.". */
  get keyPath(): string {
    return (this.get("keyPath") as string | undefined) ?? this.owner?.keyPathOf(this) ?? "";
  }

  /** What stands before the keys of a component within this one. What holds rows adds its own key and the row. */
  keyPathOf(_child: Component): string {
    return this.keyPath;
  }

  get dataKey(): string | undefined {
    return this.key === undefined ? undefined : this.keyPath + this.key;
  }

  /** Read-only, disabled or hidden by itself or by what it lies in. */
  get isReadOnly(): boolean {
    return this.#is("readOnly");
  }

  get isDisabled(): boolean {
    return this.#is("disabled");
  }

  get isHidden(): boolean {
    return this.#is("hidden");
  }

  /** The value of a setting here or at the nearest component around; `skipOwn` leaves this one out. */
  inherited(name: string, skipOwn = false): unknown {
    const own = skipOwn ? undefined : this.get(name);
    return own ?? this.owner?.inherited(name);
  }

  /** A setting that the parts depend on. Unlike after `get`, observers are notified of changes of such settings only. */
  handDown(name: string): unknown {
    if (_isComputingDerivation()) {
      this.#handedDown ??= createAtom("handed down");
      this.#handedDown.reportObserved();
    }
    return this.peek(name);
  }

  /**
   * Listens until the returned function is called or `until` is aborted. The listener gets the component, then the
   * arguments of the event; false stops the event.
   */
  on<Self extends Component, Events extends EventArguments<Events>, Name extends keyof Events & string>(
    this: Self & { readonly emits: Events },
    event: Name,
    listener: (component: Self, ...args: Events[Name]) => unknown,
    until?: AbortSignal,
  ): () => void {
    this.#events ??= new Emitter();
    return this.#events.on(event, listener, until);
  }

  /** Notifies the listeners, then the form; returns false when one of them stopped the event. */
  fire<Events extends EventArguments<Events>, Name extends keyof Events & string>(
    this: Component & { readonly emits: Events },
    event: Name,
    ...args: Events[Name]
  ): boolean {
    if (this.#quiet || this.#destroyed) return true;
    if (this.#events?.fire(event, ...([this, ...args] as never[])) === false) return false;
    return this.form?.hear(this, event, args) !== false;
  }

  /** Runs work without notifying any listener. */
  silently<T>(work: () => T): T {
    this.#quiet += 1;
    try {
      return work();
    } finally {
      this.#quiet -= 1;
    }
  }

  /** What a container holds; other components hold nothing. */
  get children(): readonly Component[] {
    return [];
  }

  /** The children, and what is docked at the edges. */
  get parts(): readonly Component[] {
    return this.children;
  }

  /** Whether the parts are still to be made. Reading them makes them. */
  get isDeferred(): boolean {
    return false;
  }

  /** Makes the parts that were deferred. */
  makeParts(): void {}

  /** Has everything around the component show it: the tab that it lies on, a row far from the view. */
  bringOut(): void {
    this.owner?.showChild(this);
    this.owner?.bringOut();
  }

  /** For what doesn't draw all its children at once. */
  protected showChild(_child: Component): void {}

  /** Whether the parts are read-only while the component is. */
  protected get locksContent(): boolean {
    return true;
  }

  is(wanted: Wanted): boolean {
    if (typeof wanted === "function") return wanted(this);
    if (typeof wanted === "string") return this.type === wanted || this.#isKindOf(wanted);
    return Object.keys(wanted).every((name) =>
      Object.is(derived.has(name) ? Reflect.get(this, name) : this.get(name), wanted[name]),
    );
  }

  /** The nearest component around this one that is wanted. */
  up(wanted: Wanted): Component | undefined {
    return this.owner?.is(wanted) ? this.owner : this.owner?.up(wanted);
  }

  /** The first component below this one that is wanted. */
  down(wanted: Wanted): Component | undefined {
    for (const child of this.parts) {
      const found = child.is(wanted) ? child : child.down(wanted);
      if (found) return found;
    }
    return undefined;
  }

  /** Everything below this one that is wanted, in the order of the page. `madeOnly` leaves deferred parts unmade. */
  all<C extends Component>(
    wanted: (component: Component) => component is C,
    options?: { madeOnly?: boolean },
  ): C[];
  all(wanted?: Wanted, options?: { madeOnly?: boolean }): Component[];
  all(wanted: Wanted = () => true, { madeOnly = false } = {}): Component[] {
    const found: Component[] = [];
    const visit = (part: Component) => {
      if (part.is(wanted)) found.push(part);
      if (!(madeOnly && part.isDeferred)) part.parts.forEach(visit);
    };
    this.parts.forEach(visit);
    return found;
  }

  /** Shows what a rule makes of this component, with everything that other rules make of it. */
  setConditionalProperties(
    rule: ConditionalRule,
    result: unknown,
    _keyParts?: readonly unknown[],
    linkedComponent?: Component,
  ): void {
    if (linkedComponent) this.linkedComponent = linkedComponent;
    this.#rules ??= new ConditionalRules(this);
    this.#rules.apply(rule, result);
    this.rulesChanged(this.#rules);
  }

  /** Takes back what a rule made of this component. */
  resetConditionalProperties(rule: ConditionalRule, _keyParts?: readonly unknown[]): void {
    if (!this.#rules) return;
    this.linkedComponent = undefined;
    this.#rules.drop(rule);
    this.rulesChanged(this.#rules);
  }

  /** Called when other rules hold than before, or give something else. */
  protected rulesChanged({ style }: ConditionalRules): void {
    this.conditionalStyle = style;
  }

  /** Reports what was typed and not reported yet, here and below. */
  flush(): void {
    for (const child of this.parts) child.flush();
  }

  /** Hands over the drawn element, and nothing when it is gone. For the `ref` of the topmost element. */
  readonly drawnAs = (element: HTMLElement | null): void => {
    this.element = element ?? undefined;
    if (!element) this.undrawn();
    if (!element || this.wasDrawn) return;
    this.wasDrawn = true;
    this.fire("afterrender");
  };

  /** The component's element has left the page, for example with a page of the form that isn't in view any more. */
  protected undrawn(): void {}

  /** Aborted when the component is destroyed: check it after every wait. */
  get ended(): AbortSignal {
    this.#end ??= new AbortController();
    if (this.#destroyed) this.#end.abort();
    return this.#end.signal;
  }

  get isDestroyed(): boolean {
    return this.#destroyed;
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.flush();
    for (const child of [...this.parts]) child.destroy();
    this.fire("destroy");
    this.#destroyed = true;
    this.#end?.abort();
  }

  protected override write(name: string, value: unknown): void {
    super.write(name, value);
    if (handedDown.has(name)) this.#handedDown?.reportChanged();
  }

  #is(name: "readOnly" | "disabled" | "hidden"): boolean {
    if (this.handDown(name)) return true;
    let around = this.owner;
    while (name === "readOnly" && around && !around.locksContent) around = around.owner;
    return around ? around.#is(name) : false;
  }

  #isKindOf(type: string): boolean {
    const Class = typeOf(type);
    return Class !== undefined && this instanceof Class;
  }
}

/** Makes a component: first its raw settings, then what its form makes of it, then its own set-up. */
export function create<Type extends keyof ComponentTypes>(
  type: Type,
  settings?: SettingsOf<Type>,
  owner?: Component,
): ComponentOf<Type> {
  return createStored(type, settings, owner);
}

/** Like `create`, for what the compiler can't know: types and settings as a template stores them. */
export function createStored<Type extends keyof ComponentTypes>(
  type: Type,
  settings?: Readonly<Settings>,
  owner?: Component,
): ComponentOf<Type>;
export function createStored(type: string, settings?: Readonly<Settings>, owner?: Component): Component;
export function createStored(type: string, settings: Readonly<Settings> = {}, owner?: Component): Component {
  const Class: ComponentClass | undefined = typeOf(type) ?? typeOf(componentHooks.unknownType?.(type) ?? "");
  if (!Class) throw new Error(`There is no component of type "${type}".`);
  const component = new Class(type, settings, owner);
  try {
    component.form?.initComponent(component);
    component.init();
  } catch (error) {
    component.destroy(); // or its form would go on counting on it
    throw error;
  }
  return component;
}
