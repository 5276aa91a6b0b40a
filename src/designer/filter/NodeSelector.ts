import { Filter, type FilteredNode, type FilteredTemplate } from "./Filter";
import { selectors } from "./selectors";

/** The types with a twin for several lines, which the property `multiline` switches to. */
const twins = [
  { single: "textfield", multiline: "textarea" },
  { single: "combo", multiline: "multilinecombo" },
  { single: "vexo-treecombo", multiline: "vexo-multilinetreecombo" },
];

/** Decides which properties and which type components have. */
export const NodeSelector = {
  /** The properties that the grid shows for some components; with `serialize`, those that a page stores for one. */
  filterConfigs(
    nodes: readonly FilteredNode[],
    template: FilteredTemplate,
    { serialize = false } = {},
  ): Record<string, unknown> {
    if (nodes.length === 0) throw new Error("NodeSelector.filterConfigs: Nothing to filter");
    if (serialize && nodes.length > 1)
      throw new Error("NodeSelector.filterConfigs: Too many Nodes were passed for serialize purpose");
    return new Filter(nodes, template, serialize).run(selectors);
  },

  /** The wanted type, or its twin where the component's property `multiline` asks for that. */
  selectNodeType({ xtype, configs }: FilteredNode, wanted = xtype): string {
    const pair = twins.find(({ single, multiline }) => wanted === single || wanted === multiline);
    return pair?.[configs.multiline ? "multiline" : "single"] ?? wanted;
  },

  isInConversionList(xtype: string): boolean {
    return !twins.some(({ multiline }) => multiline === xtype);
  },
};
