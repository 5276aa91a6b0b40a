import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import type { PageComponent } from "../../base/templates/PageComponent";
import { answerByLabels } from "../../base/templates/radioButtons";
import { isEmpty } from "../../base/values/isEmpty";
import { isObject } from "../../base/values/isObject";
import type { Template } from "../../data/templates/Template";
import { type ComponentType, componentCatalog } from "../catalog/componentCatalog";
import { propertyCatalog } from "../catalog/propertyCatalog";
import { NodeSelector } from "../filter/NodeSelector";
import { dataFlags, type FormEditorNode, type NodeData } from "./FormEditorNode";

type Members = Record<string, unknown>;

const SIZE = /(?:^|_)(?:width|height)$/;
/** Plain numbers in the designer, lengths in a style sheet. */
const inPixels = new Set(["style_font-size", "style_line-height", "style_borderRadius", "style_borderWidth"]);
/** What a stored component says of itself beside its properties. */
const identity = new Set(["xtype", "itemId", "key", "keyName", "label", "shallow", ...dataFlags]);

/** A node with all below it, as a template stores it. */
export function serializeNode(node: FormEditorNode, template: Template): PageComponent {
  if (node.unknown) return node.unknown;
  const stored: PageComponent = { xtype: node.xtype, itemId: node.itemId };
  const configs = NodeSelector.filterConfigs([node], template, { serialize: true });
  for (const name in configs) {
    const value = toStored(name, configs[name]);
    if (!isEmpty(value) && !Number.isNaN(value) && isPersisted(name))
      populatePathToObject(stored, name, "_", value);
  }
  if (node.hasKey) {
    stored.key = node.ownKey;
    for (const name of ["keyName", "label", ...dataFlags, "shallow"] as const)
      if (node[name]) Object.assign(stored, { [name]: node[name] });
  }

  const children = node.children.map((child) => serializeNode(child, template));
  if (node.xtype === "radiogroup") answerByLabels(children);
  const docked = children.filter(({ dock }) => dock);
  const others = children.filter(({ dock }) => !dock);
  if (others.length > 0) stored[node.type?.childProperty ?? "items"] = others;
  if (docked.length > 0) stored.dockedItems = docked;
  return stored;
}

/** The nodes of a stored page. A component that lacks its key gets a new one, in the page as well. */
export function deserializePage(
  page: PageComponent,
  keyMap: readonly KeyMapRow[],
  newKey: () => string,
): NodeData {
  // A key that is there twice, as while a field is moved by pasting, says nothing of either field.
  const schema = new Map<string, KeyMapRow | undefined>();
  for (const row of keyMap) schema.set(row.key, schema.has(row.key) ? undefined : row);

  const read = (stored: PageComponent, prefix: string): NodeData => {
    const { xtype, itemId, keyName, label } = stored;
    const type = componentCatalog.get(xtype);
    if (!type) return { xtype, itemId, configs: {}, unknown: stored, leaf: true, expanded: true, items: [] };
    if (type.hasKey) stored.key ||= newKey();

    const { key, shallow = type.shallow } = stored;
    const row = key ? (schema.get(prefix + key) ?? schema.get(`${prefix}${key}._`)) : undefined;
    const flags = Object.fromEntries(dataFlags.map((name) => [name, Boolean((row ?? stored)[name])]));
    const { configs, children } = readFields(stored, type);
    const below = key && !stored.shallow ? `${prefix}${key}.` : prefix;
    const items = children.map((child) => read(child, below));
    return {
      xtype,
      itemId,
      ownKey: key,
      keyName,
      label,
      shallow,
      ...flags,
      configs,
      leaf: type.leaf,
      expanded: true,
      items,
    };
  };
  return read(page, "");
}

/** Sets a value deep in an object. What is missing on the way, or is no object, becomes an empty one. */
function populatePathToObject(target: Members, path: string, separator: string, value: unknown): void {
  const steps = path.split(separator);
  const last = steps.pop()!;
  let at = target;
  for (const step of steps) {
    if (!isObject(at[step])) at[step] = {};
    at = at[step] as Members;
  }
  at[last] = value;
}

/** Only what was stored has a value: a default would undo the clearing of a property. */
function readFields(
  stored: PageComponent,
  type: ComponentType,
): { configs: Members; children: PageComponent[] } {
  const configs: Members = {};
  const children: PageComponent[] = [];
  for (const name in type.configs) configs[name] = isPersisted(name) ? null : type.configs[name];

  for (const [name, value] of Object.entries(stored)) {
    if (name === "items" || name === "dockedItems" || name === type.childProperty) {
      if (Array.isArray(value)) children.push(...value);
    } else if (isObject(value)) {
      for (const member in value)
        configs[`${name}_${member}`] = fromStored(`${name}_${member}`, value[member]);
    } else if (!identity.has(name)) {
      // A layout without options may be stored as its bare type.
      configs[name === "layout" ? "layout_type" : name] = value;
    }
  }
  return { configs, children };
}

function toStored(name: string, value: unknown): unknown {
  if (inPixels.has(name) && value && Number.isFinite(Number(value))) return `${value}px`;
  if (typeof value !== "string" || !SIZE.test(name)) return value;
  const size = value.trim();
  return size.endsWith("%") ? size : Number.parseInt(size, 10);
}

function fromStored(name: string, value: unknown): unknown {
  return inPixels.has(name) && typeof value === "string" ? value.replace(/^([\d.]+)px$/, "$1") : value;
}

function isPersisted(name: string): boolean {
  return propertyCatalog[name]?.persist !== false;
}
