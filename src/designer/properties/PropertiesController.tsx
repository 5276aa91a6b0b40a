import { action, observableRef } from "mobx";
import type { ReactNode } from "react";
import { controlType } from "../../base/templates/controlTypes";
import type { Repeater } from "../../base/templates/KeyMapRow";
import { walkPages } from "../../base/templates/walkPages";
import { html } from "../../base/text/html";
import { plainText } from "../../base/text/plainText";
import type { FileRef } from "../../data/files/FileRef";
import { FileService } from "../../data/files/FileService";
import { UnreadablePictureError } from "../../data/files/UnreadablePictureError";
import type { Template } from "../../data/templates/Template";
import { FileInput } from "../../ui/buttons/FileInput";
import { Glyph } from "../../ui/Glyph";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { Region } from "../../ui/layouts/Region";
import { pageSize } from "../../ui/pageSize";
import { editorOf } from "../../ui/properties/editorOf";
import { type Property, PropertyGrid } from "../../ui/properties/PropertyGrid";
import { renderValue } from "../../ui/properties/renderValue";
import { UI } from "../../ui/UI";
import type { Descriptors } from "../catalog/descriptors";
import { descriptorsFor } from "../catalog/descriptorsFor";
import { propertyCatalog } from "../catalog/propertyCatalog";
import type { DesignerController } from "../DesignerController";
import { entryOfText } from "../editors/enteredValue";
import { NodeSelector } from "../filter/NodeSelector";
import type { FormEditorNode } from "../page/FormEditorNode";
import { pickAtOnce } from "./pickAtOnce";

/** The properties that are chosen in a window of their own. */
const pickers = new Map<string, "vexo-listselector" | "vexo-dataviewselector">([
  ["list", "vexo-listselector"],
  ["mpList", "vexo-listselector"],
  ["dataViewName", "vexo-dataviewselector"],
]);

/** Shows the properties of the selected components, and gives each edit to all of them. */
export class PropertiesController {
  readonly region = new Region({ size: 400, min: 300, max: 800, collapsed: pageSize.width < 1100 });
  readonly sheet: PropertyGrid = propertyGridOf(this);
  @observableRef accessor nodes: readonly FormEditorNode[] = [];
  @observableRef accessor descriptors: Descriptors = {};

  constructor(readonly designer: DesignerController) {
    const { events, focus } = this.sheet.grid;
    events.on("click", ({ record, column }) =>
      column?.id === "value" && record ? this.#pick(record.name) : undefined,
    );
    events.on("key", ({ key }) => {
      if (key === "Enter" && focus.record) void this.#pick(focus.record.name);
    });
    events.on("validateedit", (change) => isNews(change) && this.#isFree(change));
    events.on("edit", ({ record, value }) => this.setProperty(record.name, value));
  }

  get title(): string {
    const [node, ...more] = this.nodes;
    if (!node) return "Properties";
    return `Properties of ${more.length > 0 ? "<Multiple Selections>" : `"${node.text}"`}`;
  }

  @action
  show(nodes: readonly FormEditorNode[]): void {
    const { editing } = this.sheet.grid;
    if (!editing.complete()) editing.cancel(); // what is being typed belongs to the components before
    this.nodes = nodes;
    this.refresh();
  }

  @action
  refresh(): void {
    const nodes = this.#editable;
    const configs = nodes.length > 0 ? NodeSelector.filterConfigs(nodes, this.designer.template) : {};
    const shown = Object.keys(configs).filter(
      (name) => typeof configs[name] !== "object" || configs[name] === null,
    );
    const shownOf = (name: string) =>
      pickers.get(name) === "vexo-listselector" ? this.#listName(name) : configs[name];
    this.descriptors = descriptorsFor(nodes);
    this.sheet.setSource(
      Object.fromEntries(shown.sort().map((name) => [name, shownOf(name)])),
      this.descriptors,
    );
  }

  setProperty(name: string, value: unknown): void {
    if (name === "source") {
      this.#setSource(String(value ?? ""));
      return;
    }
    const nodes = this.#editable;
    if (name === "value" || propertyCatalog[name]?.names) this.designer.updateProperties();
    this.designer.changePage(() => {
      for (const node of nodes) {
        if (name === "layout_type") this.#layOut(node, value);
        else node.configure({ [name]: this.#settingOf(node, name, value) });
        const xtype = name === "multiline" ? NodeSelector.selectNodeType(node) : node.xtype;
        if (xtype !== node.xtype) node.switchType(xtype);
      }
    });
  }

  /** Gives the components a picture. They keep the one that they have until the new one is stored. */
  async selectImageFile(file: File): Promise<void> {
    const nodes = this.#editable;
    const storeId = file.type.startsWith("image") && (await this.#store(file, nodes));
    if (!storeId) return UI.ghostMsg("No image file selected.");

    const { template } = this.designer;
    const itemIds = nodes.map(({ itemId }) => itemId);
    const old = template.files.filter(
      ({ key, property = "src" }) => property === "src" && itemIds.includes(key),
    );
    const added = itemIds.map((key): FileRef => ({ key, property: "src", storeId }));
    this.designer.changePage(() => {
      template.set({ files: [...template.files.filter((each) => !old.includes(each)), ...added] });
      for (const node of nodes) node.configure({ file: file.name });
    });
    await FileService.remove(old);
  }

  /** Documents go on meaning the same radio buttons: two that exchange their labels would turn all answers round. */
  #isFree(change: CellChange<Property>): boolean {
    const label = change.record.name === "boxLabel" ? plainText(change.value) : "";
    const others = this.#editable.flatMap((node) =>
      node.xtype === "radio" ? (node.parent?.children.filter((other) => other !== node) ?? []) : [],
    );
    change.cancel = label !== "" && others.some(({ configs }) => plainText(configs.boxLabel) === label);
    if (change.cancel) UI.ghostMsg(html`"${label}" is there already. To change the order, drag the buttons.`);
    return !change.cancel;
  }

  #setSource(typed: string): void {
    const { template } = this.designer;
    const keys = this.#editable.flatMap(({ dataKey }) => dataKey ?? []);
    this.designer.updateProperties();
    const source = keyOf(typed, template) ?? typed;
    const change = () => template.set({ repeaters: withSource(template.repeaters, keys, source) });
    this.designer.changePage(change, { schema: true });
    const isKept = template.repeaters.some(({ from }) => from === source);
    if (source && !isKept) UI.ghostMsg(html`No field "${typed}" can be repeated here.`);
  }

  /** Values are kept as documents hold them. */
  #settingOf(node: FormEditorNode, name: string, typed: unknown): unknown {
    if (typeof typed !== "string") return typed;
    const { template } = this.designer;
    const { names } = propertyCatalog[name] ?? {};
    const isInDataView = () =>
      template.lists.some(({ key, type }) => key === node.itemId && type === "dataview");
    if (name === "group") return columnKey(node, typed);
    if (names === "field" || (names === "listed field" && !isInDataView())) {
      const key = keyOf(typed, template);
      if (!key) UI.ghostMsg(html`There is no field "${typed}".`);
      return key ?? typed;
    }
    if (name === "value" && controlType(node.xtype).proposals)
      return entryOfText(node.dataKey ?? "", typed, template)?.v ?? typed;
    if (name !== "defaultValue") return typed;
    const [, field, text = ""] = /^([^:]+):(.*)$/s.exec(typed) ?? [];
    if (!field) return typed;
    const k = keyOf(field, template) ?? field;
    const entry = entryOfText(k, text, template) ?? { k, v: text };
    return `${entry.k}:${entry.v}`;
  }

  /** What the bound list is called now; components keep the name under which it was chosen. Nothing for several lists. */
  #listName(property: string): unknown {
    const { template } = this.designer;
    const [name = null, ...others] = new Set(
      this.#editable.map(
        ({ itemId, configs }) => template.getListByComponentItemId(itemId)?.name ?? configs[property],
      ),
    );
    return others.length > 0 ? null : name;
  }

  /** Only where its components can stand anywhere does a box need a height: else it is as high as they are. */
  #layOut(box: FormEditorNode, layout: unknown): void {
    if (box.configs.layout_type === "absolute") box.configure({ height: null });
    box.layOut(layout);
    if (layout === "absolute") this.designer.canvas.design.placeChildren(box);
  }

  /** Twice as large as it is shown is enough for fine screens. Returns nothing for a picture that can't be read. */
  async #store(file: File, nodes: readonly FormEditorNode[]): Promise<string | undefined> {
    const limit = (side: string) => 2 * Math.max(...nodes.map(({ configs }) => Number(configs[side]) || 0));
    const store = () => FileService.resizeImageAndSave(file, limit("width"), limit("height"), "jpeg");
    try {
      return await this.designer.underMask(store);
    } catch (error) {
      if (!(error instanceof UnreadablePictureError)) throw error;
    }
  }

  async #pick(propName: string): Promise<void> {
    const alias = pickers.get(propName);
    if (!alias) return;
    const { designer } = this;
    const { template } = designer;
    designer.updateProperties();
    const picked = await designer.open(alias, { propName, template, nodes: this.#editable });
    if (picked) designer.changePage(picked.apply, { schema: true });
  }

  /** A component of an unknown type can't be changed, nor one that has gone with what it lay in. */
  get #editable(): readonly FormEditorNode[] {
    return this.nodes.filter((node) => !node.unknown && node.holders.length > 0);
  }
}

/** An edit that leaves the value as it is ends without a word. An empty text is no value. */
function isNews(change: CellChange<Property>): boolean {
  if (change.value === "") change.value = null;
  change.cancel =
    (change.value ?? null) === (change.originalValue === "" ? null : (change.originalValue ?? null));
  return !change.cancel;
}

/** The data key of a field, table or box, which can be typed by its name, as in formulas. A dot at the end stands for its rows. */
function keyOf(typed: string, { keyMap, pages }: Template): string | undefined {
  const components = walkPages(pages, ({ keyName }, _keys, names, key) => {
    return key ? { key, name: keyName && names !== null ? names + keyName : undefined } : undefined;
  });
  const known = [...keyMap, ...components];
  const [path, end] = typed.endsWith(".") ? [typed.slice(0, -1), "."] : [typed, ""];
  const found = known.find(({ key }) => key === path) ?? known.find(({ name }) => name === path);
  return found && found.key + end;
}

/** A table's column can be typed by its name or its heading, too. */
function columnKey({ withDescendants: [, ...columns] }: FormEditorNode, typed: unknown): unknown {
  const isMeant = ({ keyName, configs }: FormEditorNode) => keyName === typed || configs.text === typed;
  if (!typed || columns.some(({ ownKey }) => ownKey === typed)) return typed;
  return columns.find((column) => column.ownKey && isMeant(column))?.ownKey ?? typed;
}

/** The repeaters, with these keys repeating the source; without a source, repeating nothing. */
function withSource(repeaters: readonly Repeater[], keys: readonly string[], source: string): Repeater[] {
  const isNew = source && !repeaters.some(({ from }) => from === source);
  return [...repeaters, ...(isNew ? [{ from: source, to: [] }] : [])]
    .map(({ from, to }) => ({
      from,
      to: [...to.filter((key) => !keys.includes(key)), ...(from === source ? keys : [])],
    }))
    .filter(({ to }) => to.length > 0);
}

/** The grid of the designer's properties: grouped, with tips, and with rows that open a picker or the file chooser. */
function propertyGridOf(properties: PropertiesController): PropertyGrid {
  const descriptorOf = ({ name }: Property) => properties.descriptors[name] ?? {};
  const isChosen = ({ name }: Property) => pickers.has(name) || name === "file";

  const drawName = (row: Property): ReactNode => (
    <span className="property-line">
      <span>{row.displayName}</span>
      {descriptorOf(row).tip && <Glyph code="circle-question" outlined data-tip={descriptorOf(row).tip} />}
    </span>
  );
  const drawValue = (row: Property): ReactNode => {
    const shown = (descriptorOf(row).renderer ?? renderValue)(row.value);
    if (!isChosen(row)) return shown;
    return (
      <span className="property-line">
        <span>{shown}</span>
        <Glyph code={row.name === "file" ? "folder-open" : "ellipsis"} />
        {row.name === "file" && (
          <FileInput label="File" accept="image/*" pick={([file]) => properties.selectImageFile(file)} />
        )}
      </span>
    );
  };

  const sheet: PropertyGrid = new PropertyGrid({
    hideHeaders: true,
    nameColumnConfig: { width: 170, flex: 0, cellTip: undefined, render: (_, row) => drawName(row) },
    valueColumnConfig: {
      cellWrap: true,
      cellClass: () => "property-value",
      render: (_, row) => drawValue(row),
      editor: (row) => (isChosen(row) ? undefined : editorOf(descriptorOf(row), row.value)),
      prepareEditor: pickAtOnce(() => sheet.grid),
    },
  });
  sheet.grid.rows.grouping = { id: "group", value: ({ group }) => group || "Others" };
  return sheet;
}
