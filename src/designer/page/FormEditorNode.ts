import { flag, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { TreeCollection } from "../../base/records/TreeCollection";
import { findsValuesOf } from "../../base/templates/controlTypes";
import type { PageComponent } from "../../base/templates/PageComponent";
import type { DesignNode } from "../../forms/panel/DesignTree";
import { UI } from "../../ui/UI";
import { type ComponentType, type Configs, componentCatalog, containers } from "../catalog/componentCatalog";
import { firstChildren } from "../catalog/toolbox";

/** What a field is marked for: searches, protection, the default export. */
export const dataFlags = ["indexed", "isProtectedData", "export"] as const;
export type DataFlag = (typeof dataFlags)[number];

/** A node and all below it, as plain data. */
export type NodeData = Partial<Record<DataFlag, boolean>> & {
  xtype: string;
  itemId?: string;
  configs: Configs;
  ownKey?: string;
  /** That of the component which this is a copy of. */
  dataKey?: string;
  keyName?: string;
  label?: string;
  shallow?: boolean;
  unknown?: PageComponent;
  leaf: boolean;
  expanded: true;
  items: NodeData[];
};

/** A component of the page that is being designed, or a row of the toolbox. */
export class FormEditorNode
  extends record(
    {
      xtype: text(""),
      itemId: text(""),
      /** Replaced with every change, so that copies of a node can share it. */
      configs: value<Configs>(() => ({})),
      /** Its own part of the data key. */
      ownKey: text(),
      keyName: text(),
      label: text(),
      indexed: flag(false),
      isProtectedData: flag(false),
      export: flag(false),
      shallow: flag(false),
      leaf: flag(true),
      /** The stored form of a component whose type this version doesn't know. It is written back as it came. */
      unknown: value<PageComponent>(),
    },
    { children: "items" },
  )
  implements DesignNode
{
  get type(): ComponentType | undefined {
    return componentCatalog.get(this.xtype);
  }

  get text(): string {
    return this.type?.text ?? this.xtype;
  }

  get hasKey(): boolean {
    return Boolean(this.type?.hasKey || this.ownKey);
  }

  get parent(): FormEditorNode | undefined {
    return this.#tree?.parentOf(this);
  }

  /** From the parent up. */
  get ancestors(): readonly FormEditorNode[] {
    return this.#tree?.ancestorsOf(this) ?? [];
  }

  get children(): readonly FormEditorNode[] {
    return this.#tree?.childrenOf(this) ?? [];
  }

  /** Itself and everything below it, from top to bottom. */
  get withDescendants(): readonly FormEditorNode[] {
    return [this, ...(this.#tree?.descendantsOf(this) ?? [])];
  }

  get previousSibling(): FormEditorNode | undefined {
    return this.#siblingAt(-1);
  }

  get nextSibling(): FormEditorNode | undefined {
    return this.#siblingAt(1);
  }

  /** Without row indices. */
  get dataKey(): string | undefined {
    if (!this.ownKey) return undefined;
    return `${pathBelow(this.ancestors)}${this.ownKey}`;
  }

  configure(changes: Configs): void {
    this.set({ configs: { ...this.configs, ...changes } });
  }

  /** A copy with everything below it, without the data flags. */
  getTreeConfigs(): NodeData {
    const { xtype, itemId, configs, ownKey, dataKey, keyName, label, shallow, unknown, type } = this;
    const items = this.children.map((child) => child.getTreeConfigs());
    const identity = { itemId, ownKey, dataKey, keyName, label };
    return { xtype, ...identity, configs, shallow, unknown, leaf: type?.leaf ?? true, expanded: true, items };
  }

  /** Lays its children out in another way. A box that has the room of a new one keeps as much. */
  layOut(layout: unknown): void {
    const { xtype, configs } = this;
    const before = roomIn(xtype, configs.layout_type ?? null);
    const isAsNew = Object.entries(before).every(([name, value]) => configs[name] === value);
    const without = Object.fromEntries(Object.keys(before).map((name) => [name, null]));
    this.configure({ layout_type: layout, ...(isAsNew && { ...without, ...roomIn(xtype, layout ?? null) }) });
  }

  accepts({ xtype }: Pick<NodeData, "xtype">): boolean {
    return componentCatalog.get(xtype)?.allowParents.includes(this.xtype) ?? false;
  }

  /** Whether a component can be put into this one. A notice says what speaks against that. */
  isAllowedDrop(other: Pick<NodeData, "xtype">): boolean {
    if (!this.accepts(other)) {
      UI.ghostMsg("Drop not possible here.");
      return false;
    }
    if (this.xtype.startsWith("dynamic") && this.children.length > 0)
      UI.ghostMsg("Wrap multiple items in a dynamic component inside a container.");
    return true;
  }

  /**
   * Whether some of what documents hold for this component, or within it, isn't seen once it is of another type.
   * @param hasNames documents hold a name beside the value, which only lists show
   */
  hidesValuesAs(xtype: string, hasNames: boolean): boolean {
    if (this.#objectionTo(xtype)) return false;
    const { leaf, configs = {} } = componentCatalog.get(xtype) ?? {};
    // A radio group has the answers of these buttons itself, in each document. Others may have got their names later.
    const isNeeded = ({ hasKey, configs: { inputValue } }: FormEditorNode) => hasKey && !inputValue;
    const losesChildren = leaf && this.children.some(isNeeded);
    return losesChildren || (hasNames && !("list" in configs)) || !findsValuesOf(this.xtype, xtype);
  }

  /** Whether what documents hold for it, or within it, isn't seen once it lies in another component. */
  hidesValuesIn(parent: FormEditorNode): boolean {
    const isElsewhere = pathBelow(this.ancestors) !== pathBelow([parent, ...parent.ancestors]);
    return isElsewhere && this.withDescendants.some(({ ownKey }) => ownKey);
  }

  /** Becomes a component of another type, with all the values that it has. False when that is refused. */
  switchType(xtype: string): boolean {
    const objection = this.#objectionTo(xtype);
    if (objection) {
      UI.ghostMsg(objection);
      return false;
    }
    const type = componentCatalog.get(xtype)!;
    if (type.leaf) this.#tree?.remove(this.children);
    const configs = { ...type.configs, ...this.configs };
    this.set({ xtype, configs, leaf: type.leaf, shallow: type.shallow ?? false });
    return true;
  }

  #objectionTo(xtype: string): string | undefined {
    const type = componentCatalog.get(xtype);
    const canHold = ({ type: child }: FormEditorNode) => !child || child.allowParents.includes(xtype);
    const fits = this.parent?.accepts({ xtype }) && (type?.leaf || this.children.every(canHold));
    if (!type || this.unknown || xtype === this.xtype || !fits) return "Illegal conversion.";
    return type.hasKey === this.type?.hasKey ? undefined : "Old and new component must have data keys.";
  }

  #siblingAt(offset: number): FormEditorNode | undefined {
    const siblings = this.parent?.children ?? [];
    return siblings[siblings.indexOf(this) + offset];
  }

  get #tree(): TreeCollection<FormEditorNode> | undefined {
    return this.holders.find((holder) => holder instanceof TreeCollection) as
      | TreeCollection<FormEditorNode>
      | undefined;
  }
}

/** How the data keys begin of what lies in some components, which are given from the inside out. */
function pathBelow(nodes: readonly FormEditorNode[]): string {
  const around = nodes.filter(({ ownKey, shallow }) => ownKey && !shallow).reverse();
  return around.map(({ ownKey }) => `${ownKey}.`).join("");
}

/** A new component with its type's defaults and first children. It has neither an item id nor a key yet. */
export function newNodeData(xtype: string): NodeData {
  const { configs, leaf, shallow } = componentCatalog.get(xtype)!;
  const items = firstChildren[xtype]?.map(newNodeData) ?? [];
  return { xtype, configs: { ...configs, ...roomIn(xtype) }, shallow, leaf, expanded: true, items };
}

/** Each kind of layout has settings of its own for the room between the children, and around them. */
const rooms = new Map<unknown, { between: Configs; around: Configs }>([
  ["vbox", { between: { defaults_margin: "0 0 10" }, around: { layout_padding: "10 10 0" } }],
  ["hbox", { between: { defaults_margin: "0 10 10 0" }, around: { layout_padding: "10 0 0 10" } }],
  ["grid", { between: { layout_gap: "10 20" }, around: { layout_padding: "10" } }],
  ["table", { between: { defaults_margin: "5 10" }, around: {} }],
]);

/** Without this room, what is dropped into a new box would touch its border and each other. */
function roomIn(xtype: string, layout: unknown = "vbox"): Configs {
  const room = containers.includes(xtype) ? rooms.get(layout) : undefined;
  const hasOwnPadding = xtype === "page" || xtype === "fieldset";
  return { ...room?.between, ...(!hasOwnPadding && room?.around) };
}

/** Those of the components that lie in no other one of them. */
export function outermost(nodes: readonly FormEditorNode[]): FormEditorNode[] {
  const given = new Set(nodes);
  return nodes.filter(({ ancestors }) => !ancestors.some((ancestor) => given.has(ancestor)));
}
