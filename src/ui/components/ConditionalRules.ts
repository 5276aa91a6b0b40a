import { compareShallow } from "mobx";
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

/** A rule that holds, with what it makes of its target. */
interface Holding {
  result: unknown;
  style: Settings;
  config: Settings;
}

/** The rules that hold for one target, a component or a cell. What it shows is worked out from all of them. */
export class ConditionalRules {
  readonly #holding = new Map<number, Holding>();
  #config: Settings = {};
  /** The styles of all rules together; the same object as long as they are the same. */
  style: Readonly<Settings> = {};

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
    const rules = [...this.#holding].sort(([a], [b]) => a - b).map(([, rule]) => rule);
    this.#config = Object.assign({}, ...rules.map(({ config }) => config));
    const style: Settings = Object.assign({}, ...rules.map((rule) => rule.style));
    if (!compareShallow(style, this.style)) this.style = style;
  }

  #show(): void {
    this.target.remember(Object.keys(this.#config));
    this.target.set(this.#config);
  }
}

function withResult(values: Readonly<Settings> = {}, result: unknown): Settings {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value ?? result]));
}
