import { compareShallow } from "mobx";
import type { Settings } from "./Configurable";

/** What a conditional-style rule makes of its targets while it holds. A value of null stands for its result. */
export interface ConditionalRule {
  /** The rule's place among those of the template: where two name the same thing, the later one wins. */
  order: number;
  style?: Readonly<Settings>;
  config?: Readonly<Settings>;
}

/** Whatever a rule can change the settings of. */
export interface RuleTarget {
  set(changes: Readonly<Settings>): void;
  remember(names: readonly string[]): void;
  putBack(names: readonly string[]): void;
}

/** A rule that holds, with what it makes of its target. */
interface Holding {
  result: unknown;
  style: Readonly<Settings>;
  config: Readonly<Settings>;
}

const nothing: Readonly<Settings> = {};

/** The rules that hold for one target, a component or a cell. What it shows is worked out from all of them. */
export class ConditionalRules {
  readonly #holding = new Map<number, Holding>();
  #config = nothing;
  /** The styles of all rules together; the same object as long as they are the same. */
  style = nothing;

  constructor(readonly target: RuleTarget) {}

  apply({ order, style, config }: ConditionalRule, result: unknown): void {
    const before = this.#holding.get(order);
    if (!before || !Object.is(before.result, result)) {
      this.#holding.set(order, {
        result,
        style: withResult(style, result),
        config: withResult(config, result),
      });
      this.#combine();
    }
    this.#show();
  }

  drop({ order }: ConditionalRule): void {
    const dropped = this.#holding.get(order);
    if (!dropped) return;
    this.#holding.delete(order);
    this.#combine();
    this.target.putBack(Object.keys(dropped.config).filter((name) => !(name in this.#config)));
    this.#show();
  }

  #combine(): void {
    const { style, config } = together(this.#holding);
    this.#config = config;
    if (this.style === nothing || !compareShallow(style, this.style)) this.style = style;
  }

  #show(): void {
    const names = Object.keys(this.#config);
    if (names.length === 0) return;
    this.target.remember(names);
    this.target.set(this.#config);
  }
}

/** Mostly one rule holds, for each of a thousand cells: its own objects serve them all. */
function together(holding: ReadonlyMap<number, Holding>): Omit<Holding, "result"> {
  if (holding.size <= 1) return holding.values().next().value ?? { style: nothing, config: nothing };
  const rules = [...holding].sort(([a], [b]) => a - b).map(([, rule]) => rule);
  return {
    style: Object.assign({}, ...rules.map(({ style }) => style)),
    config: Object.assign({}, ...rules.map(({ config }) => config)),
  };
}

function withResult(values = nothing, result: unknown): Readonly<Settings> {
  if (Object.values(values).every((value) => value !== null && value !== undefined)) return values;
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value ?? result]));
}
