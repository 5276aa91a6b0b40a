import { TreeCollection, type TreePlace } from "../../base/records/TreeCollection";
import { copyPages } from "../../base/templates/copyPages";
import type { PageComponent } from "../../base/templates/PageComponent";
import { walkPages } from "../../base/templates/walkPages";
import { autoId } from "../../base/values/ids";
import type { FileRef } from "../../data/files/FileRef";
import type { Template } from "../../data/templates/Template";
import type { DesignTree } from "../../forms/panel/DesignTree";
import { componentCatalog } from "../catalog/componentCatalog";
import { FormEditorNode, type NodeData, newNodeData } from "./FormEditorNode";
import { deserializePage, serializeNode } from "./pageFormat";

interface CopySettings {
  keepIdentity?: boolean;
  /** Where the pictures of what is copied are found; in the same template when not given. */
  files?: readonly FileRef[];
}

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
   * Puts a copy in, with its pictures. It is another component, with new item ids and keys and without names, unless it
   * is to keep its identity. Lists are bound to item ids, and don't come along in either case.
   */
  insertNode(
    data: NodeData,
    place: TreePlace<FormEditorNode>,
    { keepIdentity = false, files = this.template.files }: CopySettings = {},
  ): FormEditorNode {
    const newKey = this.#keyMaker();
    const copy = (each: NodeData): NodeData => {
      const made = { ...each, ...(!keepIdentity && newIdentity(each, newKey)) };
      this.#addFiles(
        files.filter(({ key }) => key === each.itemId).map((file) => withKey(file, made.itemId)),
      );
      return {
        ...made,
        configs: {
          ...each.configs,
          ...(each.configs.list ? { list: null } : {}),
          ...(each.configs.mpList ? { mpList: null } : {}),
        },
        items: each.items.map(copy),
      };
    };
    return this.batch(() => {
      const [node] = this.placeRows([copy(data)], place);
      for (const { key } of [...node.ancestors, ...node.withDescendants]) this.expanded.set(key, true);
      return node;
    });
  }

  #addFiles(files: readonly FileRef[]): void {
    const { template } = this;
    const present = new Set(template.files.map(({ key }) => key));
    const added = files.filter(({ key }) => !present.has(key));
    if (added.length) template.set({ files: [...template.files, ...added] });
  }

  #load(page: NodeData): void {
    this.batch(() => {
      this.expanded.clear();
      this.loadData([page]);
    });
  }

  /** Draws automatic keys. Those that came by typing, or by pasting from another template, are passed over. */
  #keyMaker(): () => string {
    let taken: Set<string> | undefined;
    return () => {
      taken ??= new Set(walkPages(this.template.pages, ({ key }) => key));
      let key = this.template.getNextAutoKey();
      while (taken.has(key)) key = this.template.getNextAutoKey();
      return key;
    };
  }
}

function withKey(file: FileRef, key = file.key): FileRef {
  return { ...file, key };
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
