import type { Settings } from "./Configurable";

/** What a conditional-style rule makes of its targets while it holds. A value of null stands for its result. */
export interface ConditionalRule {
  /** Its place among the template's rules: where two name the same thing, the later one wins. */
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

/** The rules that hold for one target, a component or a cell. What it shows is worked out from all of them. */
export class ConditionalRules {
  readonly #holding = new Map<number, { style: Settings; config: Settings }>();
  /** The styles of all rules together. */
  style: Readonly<Settings> = {};

  constructor(readonly target: RuleTarget) {}

  apply({ order, style, config }: ConditionalRule, result: unknown): void {
    this.#holding.set(order, { style: withResult(style, result), config: withResult(config, result) });
    this.#show([]);
  }

  drop({ order }: ConditionalRule): void {
    const dropped = this.#holding.get(order);
    if (!dropped) return;
    this.#holding.delete(order);
    this.#show(Object.keys(dropped.config));
  }

  #show(dropped: string[]): void {
    const rules = [...this.#holding].sort(([a], [b]) => a - b).map(([, rule]) => rule);
    this.style = Object.assign({}, ...rules.map(({ style }) => style));
    const config: Settings = Object.assign({}, ...rules.map((rule) => rule.config));
    this.target.putBack(dropped.filter((name) => !(name in config)));
    this.target.remember(Object.keys(config));
    this.target.set(config);
  }
}

function withResult(values: Readonly<Settings> = {}, result: unknown): Settings {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value ?? result]));
}
