import { _isComputingDerivation, createAtom, type IAtom, runInAction } from "mobx";

/** Values by name, as a template or a screen gives them. */
export type Settings = Record<string, unknown>;

/** A setting that is absent until it is given. */
export function optional<T>(): T | undefined {
  return undefined;
}

/**
 * Something made of settings: read and written by name, remembered and put back, or locked to one value.
 * All of them are one observable: whoever reads one is notified of every change.
 */
export class Configurable {
  /** What holds where nothing was given. */
  static readonly defaults: Settings = {};

  /** What the object was made with. */
  readonly initialSettings: Readonly<Settings>;
  /** Made for the first observer: most components of a large form are never drawn. */
  #atom: IAtom | undefined;
  readonly #values: Settings;
  #locked: Set<string> | undefined;
  #remembered: Map<string, unknown> | undefined;

  constructor(settings: Readonly<Settings>) {
    this.initialSettings = settings;
    this.#values = Object.create(defaultsOf(this.constructor as typeof Configurable));
    for (const name in settings) if (settings[name] !== undefined) this.#values[name] = settings[name];
  }

  get(name: string): unknown {
    if (_isComputingDerivation()) {
      this.#atom ??= createAtom("settings");
      this.#atom.reportObserved();
    }
    return this.#values[name];
  }

  /** The value of a setting for readers that are notified of its changes in another way. */
  protected peek(name: string): unknown {
    return this.#values[name];
  }

  /** Changes settings in one step. Locked ones keep their value; undefined stands for the default. */
  set(changes: Readonly<Settings>): void {
    runInAction(() => {
      for (const name of Object.keys(changes)) if (!this.#locked?.has(name)) this.write(name, changes[name]);
    });
  }

  /** Sets values that nothing can change from then on. */
  lock(values: Readonly<Settings>): void {
    this.set(values);
    this.#locked ??= new Set();
    for (const name of Object.keys(values)) this.#locked.add(name);
  }

  isLocked(name: string): boolean {
    return this.#locked?.has(name) ?? false;
  }

  /** Keeps the present values until they are put back. What is remembered already stays as it is. */
  remember(names: readonly string[]): void {
    this.#remembered ??= new Map();
    for (const name of names) if (!this.#remembered.has(name)) this.#remembered.set(name, this.#values[name]);
  }

  /** Gives settings their remembered values, and forgets them. */
  putBack(names: readonly string[]): void {
    const known = names.filter((name) => this.#remembered?.has(name));
    const values = Object.fromEntries(known.map((name) => [name, this.#remembered?.get(name)]));
    for (const name of known) this.#remembered?.delete(name);
    this.set(values);
  }

  /** Every change of a setting comes through here. Classes override it for settings that do more. */
  protected write(name: string, given: unknown): void {
    const value = given === undefined ? defaultsOf(this.constructor as typeof Configurable)[name] : given;
    if (Object.is(this.#values[name], value)) return;
    this.#values[name] = value;
    this.#atom?.reportChanged();
  }
}

type ConfigurableClass = typeof Configurable;
// biome-ignore lint/suspicious/noExplicitAny: each class has its own constructor, which no wider type can name
type AnyClass = { new (...args: any[]): Configurable; readonly defaults: Settings };
type Statics<Base> = { [Name in keyof Base]: Base[Name] };

/**
 * Declares settings with their defaults, as the base of a class: each becomes a property.
 *
 *     class Counter extends settings({ prefix: "", startCount: optional<number>() }, Component) {}
 */
export function settings<Declared extends Settings, Base extends AnyClass>(
  defaults: Declared,
  Base: Base,
): Omit<Statics<Base>, "defaults"> & { readonly defaults: Declared & Base["defaults"] } & {
  new (...args: ConstructorParameters<Base>): InstanceType<Base> & Declared;
} {
  class Declaring extends (Base as unknown as ConfigurableClass) {
    static override readonly defaults = { ...Base.defaults, ...defaults };
  }
  for (const name of Object.keys(defaults)) defineProperty(Declaring.prototype, name);
  return Declaring as never;
}

function defineProperty(prototype: Configurable, name: string): void {
  if (name in prototype) return;
  Object.defineProperty(prototype, name, {
    configurable: true,
    get(this: Configurable) {
      return this.get(name);
    },
    set(this: Configurable, value: unknown) {
      this.set({ [name]: value });
    },
  });
}

const bare = new WeakMap<object, Settings>();

/** The defaults without a prototype of their own: no setting is ever found there by accident. */
function defaultsOf({ defaults }: typeof Configurable): Settings {
  const known = bare.get(defaults);
  if (known) return known;
  const made: Settings = Object.assign(Object.create(null), defaults);
  bare.set(defaults, made);
  return made;
}
