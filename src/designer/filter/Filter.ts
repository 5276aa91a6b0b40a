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
  /** What the components have in common, with the catalog's defaults where that is unset. */
  readonly normalized: Configs;
  readonly #result: Record<string, unknown>;

  constructor(
    nodes: readonly FilteredNode[],
    readonly template: FilteredTemplate,
    readonly serialize: boolean,
  ) {
    this.node = nodes[0];
    this.type = componentCatalog.get(this.node.xtype);
    this.#result = getCommonConfig(nodes);
    const source = serialize ? undefined : commonSource(nodes, template);
    if (source) this.#result.source = source;
    this.normalized = normalize(this.#result, nodes);
  }

  /** Lets the selectors make their changes, in the order given. */
  run(selectors: readonly Selector[]): Record<string, unknown> {
    for (const selector of selectors) if (selector.isUsed(this)) selector.process(this);
    const kept: Record<string, unknown> = {};
    for (const name in this.#result) if (this.#result[name] !== undefined) kept[name] = this.#result[name];
    return kept;
  }

  /** Whether the type offers a property. */
  isConfigured(name: string): boolean {
    return this.type !== undefined && Object.hasOwn(this.type.configs, name);
  }

  /** A property that the type offers keeps its own value, unless the new one is to override it. */
  setValue(name: string, value: unknown, override = false): void {
    const own = this.normalized[name];
    const keepsOwn = !override && this.isConfigured(name) && (this.serialize || Boolean(own));
    this.#result[name] = (keepsOwn ? own : value) ?? null;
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
    // Not `delete`, which makes every later access to the object slow.
    if (name in this.#result) this.#result[name] = undefined;
  }
}

/** The data key that a component repeats, if it does. */
export function getSource(node: FilteredNode, { repeaters }: FilteredTemplate): unknown {
  const { dataKey, xtype, configs } = node;
  const mayRepeat = dataKey && "source" in (componentCatalog.get(xtype)?.configs ?? {});
  return (mayRepeat && repeaters.find(({ to }) => to.includes(dataKey))?.from) || configs.source;
}

/** The properties that all have; null where their values differ. */
function getCommonConfig([first, ...others]: readonly FilteredNode[]): Record<string, unknown> {
  if (others.length === 0) return { ...first.configs };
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

/** An unset property takes its default where all the types have the same one. */
function normalize(common: Configs, nodes: readonly FilteredNode[]): Configs {
  const xtypes = new Set(nodes.map(({ xtype }) => xtype));
  const [first, ...others] = Array.from(
    xtypes,
    (xtype): Configs => componentCatalog.get(xtype)?.configs ?? {},
  );
  const normalized = { ...common };
  for (const name in first) {
    const preset = first[name];
    const isWanted = preset !== null && common[name] === null;
    if (isWanted && others.every((defaults) => defaults[name] === preset)) normalized[name] = preset;
  }
  return normalized;
}
