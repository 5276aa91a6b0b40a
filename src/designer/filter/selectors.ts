import type { Selector } from "./Filter";

/** What a list field needs depends on the kind of list that it offers. */
const ComboConfigs: Selector = {
  priority: 0,
  isUsed: (filter) => filter.isConfigured("list") && !filter.type?.isTreeList,
  process(filter) {
    const { node, template } = filter;
    const prefix = node.xtype === "listcol" ? "editor_" : "";
    const remove = (...names: string[]) => names.forEach((name) => void filter.removeProp(prefix + name));

    const listType = filter.normalized("list") ? template.findListReference(node.itemId)?.type : undefined;
    const wanted = filter.normalized(`${prefix}showAdvancedSearch`);
    const mode = wanted === true ? "optional" : wanted;
    const hasSearch = listType === "dataview" && Boolean(filter.normalized(`${prefix}dataListT`));

    if (hasSearch) filter.setValue(`${prefix}showAdvancedSearch`, mode, true);
    else remove("showAdvancedSearch");
    if (hasSearch && mode === "only") {
      filter.setHiddenValue(`${prefix}isLookup`, true);
      remove("source", "forceSelection", "editable");
    } else remove("isLookup");
    if (listType && listType !== "dataview") remove("dataListT", "dataListV", "dataListF");
  },
};

/** Some properties apply only while another one has a certain value. */
const DependentConfigs: Selector = {
  priority: -900,
  isUsed: ({ type }) => type?.dependentConfigs !== undefined,
  process(filter) {
    const { dependentConfigs = {}, configs = {} } = filter.type ?? {};
    for (const [controlling, cases] of Object.entries(dependentConfigs))
      for (const [value, names] of Object.entries(cases))
        for (const name of names) {
          if (filter.normalized(controlling) === value) filter.setValue(name, configs[name]);
          else filter.removeProp(name);
        }
  },
};

/** What the type doesn't offer is kept, unseen: it may come from an earlier type or from a picker. */
const HiddenConfigs: Selector = {
  priority: -1000,
  isUsed: () => true,
  process(filter) {
    for (const name in filter.common)
      if (!filter.isConfigured(name)) filter.setHiddenValue(name, filter.common[name]);
  },
};

const isBox = ["layout_padding", "layout_align", "layout_pack", "defaults_margin"];
const isGrid = [
  "layout_padding",
  "layout_columns",
  "layout_gap",
  "layout_justifyContent",
  "layout_minColWidth",
  "layout_maxColWidth",
];
const isTable = ["padding", "layout_columns", "layout_pack", "defaults_margin"];
const parentIsAbsolute = ["x", "y"];
const parentIsBox = ["flex", "margin"];
const parentIsGrid = ["colspan"];
const parentIsTable = ["colspan", "rowspan", "margin"];

/** The properties that a box has because of its own layout, by the layout's type. */
const ownLayoutSets: ReadonlyMap<unknown, readonly string[]> = new Map([
  ["vbox", isBox],
  ["hbox", isBox],
  ["grid", isGrid],
  ["table", isTable],
]);

/** The properties that a component has because of the layout of the box around it. */
const parentLayoutSets: ReadonlyMap<unknown, readonly string[]> = new Map([
  ["absolute", parentIsAbsolute],
  ["vbox", parentIsBox],
  ["hbox", parentIsBox],
  ["grid", parentIsGrid],
  ["table", parentIsTable],
]);

/** Every property that depends on a layout. */
const layoutProperties: readonly string[] = [
  ...new Set([...ownLayoutSets.values(), ...parentLayoutSets.values()].flat()),
];

/** Places, spans and spacings apply only in some layouts. */
const LayoutConfigs: Selector = {
  priority: 0,
  isUsed: (filter) => Boolean(filter.normalized("layout_type") || filter.node.parent?.configs.layout_type),
  process(filter) {
    const { node, serialize } = filter;
    for (const name of layoutProperties) if (!filter.isConfigured(name)) filter.removeProp(name);
    const own = ownLayoutSets.get(filter.normalized("layout_type")) ?? [];
    const given = parentLayoutSets.get(node.parent?.configs.layout_type) ?? [];
    for (const name of [...own, ...given]) {
      const value = filter.normalized(name);
      if (serialize && !value) filter.removeProp(name);
      else filter.setValue(name, value || null);
    }
  },
};

/** The template's repeaters hold the source of a field, not its page. */
const SourceProperty: Selector = {
  priority: 0,
  isUsed: ({ common }) => "source" in common,
  process: (filter) => filter.setDisplayOnlyValue("source", filter.normalized("source")),
};

/** In the order in which they run: each writes over what those before it have left. */
export const selectors: readonly Selector[] = [
  ComboConfigs,
  DependentConfigs,
  HiddenConfigs,
  LayoutConfigs,
  SourceProperty,
].toSorted((a, b) => a.priority - b.priority);
