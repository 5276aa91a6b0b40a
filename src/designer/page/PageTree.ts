import { TreeCollection, type TreePlace } from "../../base/records/TreeCollection";
import { copyPages } from "../../base/templates/copyPages";
import type { ListBinding } from "../../base/templates/KeyMapRow";
import { idsIn, withOtherTexts } from "../../base/templates/movedKeys";
import type { PageComponent } from "../../base/templates/PageComponent";
import { walkPages } from "../../base/templates/walkPages";
import { html } from "../../base/text/html";
import { autoId } from "../../base/values/ids";
import { List } from "../../data/lists/List";
import type { Template } from "../../data/templates/Template";
import type { DesignTree } from "../../forms/panel/DesignTree";
import { type Configs, componentCatalog } from "../catalog/componentCatalog";
import { FormEditorNode, type NodeData, newNodeData } from "./FormEditorNode";
import { followInBraces, followSetting } from "./followSetting";
import { deserializePage, serializeNode } from "./pageFormat";

/** What a template keeps for its components under their item ids: their pictures and lists. */
export type KeptParts = Readonly<Pick<Template, "files" | "lists">>;

interface CopySettings {
  keepIdentity?: boolean;
  /** Where that of what is copied is found; in the same template when not given. */
  kept?: KeptParts;
}

/** What was copied, and the component that was made of it. */
export type Copy = readonly [of: NodeData, node: FormEditorNode];

/** The components of the page that is being designed. Its root is the page. */
export class PageTree extends TreeCollection<FormEditorNode> implements DesignTree {
  constructor(readonly template: Template) {
    super(FormEditorNode);
  }

  get root(): FormEditorNode {
    return this.records[0];
  }

  nodeOf(itemId: unknown): FormEditorNode | undefined {
    return this.nodes.find((node) => node.itemId === itemId);
  }

  /** The page as its template stores it. */
  serializeTree(): PageComponent {
    return serializeNode(this.root, this.template);
  }

  /** Holds a stored page from now on. */
  deserializeTree(page: PageComponent): void {
    this.#load(deserializePage(page, this.template.keyMap, this.#keyMaker()));
  }

  /** Holds a new, empty page from now on. */
  startPage(caption: string): void {
    const page = newNodeData("page");
    this.#load({ ...page, itemId: autoId(true), configs: { ...page.configs, caption } });
  }

  /**
   * Puts a copy in, with its pictures. It is another component, with new item ids and keys and without names and lists,
   * unless it is to keep its identity.
   */
  insertNode(
    data: NodeData,
    place: TreePlace<FormEditorNode>,
    { keepIdentity = false, kept = this.template }: CopySettings = {},
  ): FormEditorNode {
    const newKey = this.#keyMaker();
    const copy = (each: NodeData): NodeData => {
      const made = { ...each, ...(!keepIdentity && newIdentity(each, newKey)) };
      const isOfCopied = ({ key }: { key: string }) => key === each.itemId;
      this.#add(
        "files",
        kept.files.filter(isOfCopied).map((file) => ({ ...file, key: made.itemId ?? "" })),
      );
      if (keepIdentity) this.#add("lists", kept.lists.filter(isOfCopied));
      const configs = keepIdentity ? each.configs : configsOfNew(each, made);
      return { ...made, configs, items: each.items.map(copy) };
    };
    return this.batch(() => {
      const [node] = this.placeRows([copy(data)], place);
      for (const { key } of [...node.ancestors, ...node.withDescendants]) this.expanded.set(key, true);
      return node;
    });
  }

  /** What names a field that was copied along means its copy. */
  nameEachOther(copies: readonly Copy[]): void {
    const moved = new Map(copies.flatMap(keysOfCopy));
    const variables = this.template.getCalculationVariables();
    for (const node of copies.flatMap(([, copy]) => copy.withDescendants)) {
      const configs = withOtherTexts(node.configs, (text, name) =>
        followSetting(moved, [name, text], { key: node.dataKey }, variables),
      );
      if (configs !== node.configs) node.configure(configs);
    }
  }

  /** Whether documents hold short values for the items of a component's list, and their names beside them. */
  hasShortValues({ itemId, configs }: FormEditorNode): boolean {
    const list = this.template.getListByComponentItemId(itemId);
    const isShort = list instanceof List && list.valueField;
    return isShort || Boolean(configs.dataListV || configs.editor_dataListV);
  }

  /** Names what else is calculated from these, from what is in them, or from their totals. Nothing to say is "". */
  warningWithout(nodes: readonly FormEditorNode[]): string {
    const { template } = this;
    const needed = new Set(nodes.flatMap(({ withDescendants }) => withDescendants));
    const otherPages = template.pages.filter(({ itemId }) => itemId !== this.root.itemId);
    // Every key leads to itself, but those of the needed components lead elsewhere.
    const keys = new Map(idsIn(otherPages).map(({ id }) => [id, id]));
    for (const node of this.nodes) {
      const { dataKey } = node;
      if (dataKey && !needed.has(node)) keys.set(dataKey, dataKey);
      else if (dataKey && !keys.has(dataKey)) keys.set(dataKey, `${dataKey}?`);
    }
    const variables = template.getCalculationVariables();
    const isNamedIn = (text = "") => followInBraces(keys, text, variables) !== text;
    const results = template.calculations.filter(
      (each) => isNamedIn(each.formula) && !isNamedIn(each.display),
    );
    const names = new Set(results.map(({ display = "" }) => template.nameOfField(display.slice(1, -1))));
    return names.size ? html`<br><br>Without it, these results are wrong: ${[...names].join(", ")}.` : "";
  }

  /** Lets go of the lists that components bring from their former type, and that the one they have now can't offer. */
  dropUnusedLists(converted: readonly FormEditorNode[]): void {
    const { lists, keyMap } = this.template;
    const isUnused = (list?: ListBinding) =>
      converted.some(
        ({ itemId, type }) => itemId === list?.key && !(listProperty(list) in (type?.configs ?? {})),
      );
    const unused = lists.filter(isUnused);
    if (unused.length === 0) return;
    this.template.set({
      lists: lists.filter((list) => !unused.includes(list)),
      keyMap: keyMap.map((row) => (isUnused(row.listReference) ? { ...row, listReference: undefined } : row)),
    });
    for (const list of unused) this.nodeOf(list.key)?.configure({ [listProperty(list)]: null });
  }

  /** What a component has already stays. */
  #add<Part extends keyof KeptParts>(part: Part, entries: KeptParts[Part]): void {
    const before: readonly { key: string }[] = this.template[part];
    const added = entries.filter(({ key }) => !before.some((entry) => entry.key === key));
    if (added.length) this.template.set({ [part]: [...before, ...added] });
  }

  #load(page: NodeData): void {
    this.batch(() => {
      this.expanded.clear();
      this.loadData([page]);
    });
  }

  /**
   * Draws automatic keys. Those that came by typing, or by pasting from another template, are passed over for good, and so
   * are the variables of formulas: {c} can't mean both.
   */
  #keyMaker(): () => string {
    let taken: Set<string> | undefined;
    return () => {
      const { usedKeys, pages } = this.template;
      const variables = this.template.getCalculationVariables();
      taken ??= new Set([...usedKeys, ...variables, ...walkPages(pages, ({ key }) => key)]);
      let key = this.template.getNextAutoKey();
      while (taken.has(key)) key = this.template.getNextAutoKey();
      return key;
    };
  }
}

/** The data keys of all that was copied, each with that of its copy. */
function keysOfCopy([{ dataKey, items }, node]: Copy): [from: string, to: string][] {
  const below = items.flatMap((item, index) => keysOfCopy([item, node.children[index]]));
  return dataKey && node.dataKey ? [[dataKey, node.dataKey], ...below] : below;
}

/** Where a component names the list that is bound to it. */
function listProperty({ property }: ListBinding): string {
  return property ? `${property}List` : "list";
}

/** It has no list yet. That a radio button has an `inputValue` says that its group stores an answer for it. */
function configsOfNew({ configs }: NodeData, { xtype, ownKey }: NodeData): Configs {
  const lists = ["list", "mpList"].filter((name) => configs[name]);
  return {
    ...configs,
    ...Object.fromEntries(lists.map((name) => [name, null])),
    ...(xtype === "radio" && { inputValue: ownKey }),
  };
}

function newIdentity({ xtype, ownKey, unknown }: NodeData, newKey: () => string): Partial<NodeData> {
  if (unknown) {
    const [copy] = copyPages([unknown]);
    walkPages([copy], (component) =>
      Object.assign(component, { itemId: autoId(true) }, component.key && { key: newKey() }),
    );
    return { itemId: copy.itemId, unknown: copy };
  }
  const hasKey = ownKey || componentCatalog.get(xtype)?.hasKey;
  return {
    itemId: autoId(true),
    ownKey: hasKey ? newKey() : undefined,
    keyName: undefined,
    label: undefined,
  };
}
