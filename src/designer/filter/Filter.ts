import type { Template } from "../../data/templates/Template";
import { type ComponentType, type Configs, componentCatalog } from "../catalog/componentCatalog";

/** A component of the page, as far as the filter looks at it. */
export interface FilteredNode {
  readonly xtype: string;
  readonly itemId: string;
  readonly configs: Configs;
  /** Without row indices; none for a component that stores nothing. */
  readonly dataKey?: string;
  readonly parent?: FilteredNode;
}

export type FilteredTemplate = Pick<Template, "repeaters" | "findListReference">;

/** One rule on which properties are shown and stored. */
export interface Selector {
  /** The changes of a higher priority win; among equal ones, those of the later selector. */
  readonly priority: number;
  isUsed(filter: Filter): boolean;
  process(filter: Filter): void;
}

/** The properties of some components on their way to the property grid, or of one on its way into a page. */
export class Filter {
  /** The first of the components: its type and its place decide. */
  readonly node: FilteredNode;
  readonly type: ComponentType | undefined;
  /** What the components have in common. For a single one this is its own object: it is only read. */
  readonly common: Configs;
  readonly #nodes: readonly FilteredNode[];
  /** What the selectors have set; `undefined` for what they have removed. */
  readonly #changes = new Map<string, unknown>();

  constructor(
    nodes: readonly FilteredNode[],
    readonly template: FilteredTemplate,
    readonly serialize: boolean,
  ) {
    this.#nodes = nodes;
    this.node = nodes[0];
    this.type = componentCatalog.get(this.node.xtype);
    const common = getCommonConfig(nodes);
    const source = serialize ? undefined : commonSource(nodes, template);
    this.common = source ? { ...common, source } : common;
  }

  /** Lets the selectors make their changes, in the order given. A page has no use for what is unset. */
  run(selectors: readonly Selector[]): Record<string, unknown> {
    for (const selector of selectors) if (selector.isUsed(this)) selector.process(this);
    const { common, serialize } = this;
    const kept: Record<string, unknown> = {};
    const keep = (value: unknown, name: string) => {
      if (value !== undefined && (value !== null || !serialize)) kept[name] = value;
    };
    for (const name in common) if (!this.#changes.has(name)) keep(common[name], name);
    this.#changes.forEach(keep);
    return kept;
  }

  /** The common value of a property. An unset one takes its default where all the types have the same. */
  normalized(name: string): unknown {
    const value = this.common[name];
    if (value !== null) return value;
    const preset = this.type?.configs[name] ?? null;
    const isShared = ({ xtype }: FilteredNode) => componentCatalog.get(xtype)?.configs[name] === preset;
    return preset !== null && this.#nodes.every(isShared) ? preset : null;
  }

  /** Whether the type offers a property. */
  isConfigured(name: string): boolean {
    return this.type !== undefined && Object.hasOwn(this.type.configs, name);
  }

  /** A property that the type offers keeps its own value, unless the new one is to override it. */
  setValue(name: string, value: unknown, override = false): void {
    const own = this.normalized(name);
    const keepsOwn = !override && this.isConfigured(name) && (this.serialize || Boolean(own));
    this.#changes.set(name, (keepsOwn ? own : value) ?? null);
  }

  /** Stored, but not shown. */
  setHiddenValue(name: string, value: unknown): void {
    if (this.serialize) this.setValue(name, value);
    else this.removeProp(name);
  }

  /** Shown, but not stored. */
  setDisplayOnlyValue(name: string, value: unknown): void {
    if (this.serialize) this.removeProp(name);
    else this.setValue(name, value);
  }

  removeProp(name: string): void {
    if (name in this.common || this.#changes.has(name)) this.#changes.set(name, undefined);
  }
}

/** The data key that a component repeats, if it does. */
export function getSource(node: FilteredNode, { repeaters }: FilteredTemplate): unknown {
  const { dataKey, xtype, configs } = node;
  const mayRepeat = dataKey && "source" in (componentCatalog.get(xtype)?.configs ?? {});
  return (mayRepeat && repeaters.find(({ to }) => to.includes(dataKey))?.from) || configs.source;
}

/** The properties that all have; null where their values differ. */
function getCommonConfig(nodes: readonly FilteredNode[]): Configs {
  if (nodes.length === 1) return nodes[0].configs;
  const [first, ...others] = nodes;
  const all = others.map(({ configs }) => configs);
  const shared = Object.entries(first.configs).filter(([name]) => all.every((configs) => name in configs));
  return Object.fromEntries(
    // biome-ignore lint/suspicious/noDoubleEquals: a size that was loaded as "12" equals one typed as 12
    shared.map(([name, value]) => [name, all.every((configs) => configs[name] == value) ? value : null]),
  );
}

function commonSource(nodes: readonly FilteredNode[], template: FilteredTemplate): unknown {
  const [first, ...others] = nodes.map((node) => getSource(node, template));
  return others.every((source) => source === first) ? first : undefined;
}
