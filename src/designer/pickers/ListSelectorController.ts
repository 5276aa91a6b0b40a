/*
 * Gathers the lists that a component can be bound to and turns the chosen one into a change of the
 * template. The constructor starts the loading, which hands the rows to `offer` of the base class;
 * a chosen row comes back through `choose`. That method first finds the schema key of every node
 * and only then returns an `apply`. When run, `apply` updates the template's `lists` and `keyMap`
 * as well as the nodes' own settings, so that the three agree.
 */
import { raise } from "../../base/events/raise";
import { builtInLists } from "../../base/templates/builtInLists";
import { storedValuesOf } from "../../base/templates/generateDataSchema";
import type { ListBinding } from "../../base/templates/KeyMapRow";
import { walkPages } from "../../base/templates/walkPages";
import { Account } from "../../core/session/Account";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import { ListService } from "../../data/lists/ListService";
import { Lists } from "../../data/lists/Lists";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { FormEditorNode } from "../page/FormEditorNode";
import { Choice, type Picked, PickerController, type PickerInputs } from "./PickerController";

const groupNames: Readonly<Record<string, string>> = {
  default: "Built-in",
  dataview: "Data Views",
  user: "Managed",
};

/** Binds components to a built-in list, the list of a data view, or one that the company manages. */
export class ListSelectorController extends PickerController {
  constructor(inputs: PickerInputs, parent?: AnyController) {
    super(inputs, parent);
    // Descending by `type` means "user" before "default" before "dataview", so managed lists come
    // first.
    this.grid.rows.grouping = { id: "type", value: ({ type }) => type, descending: true };
    void this.#loadLists();
  }

  protected override groupName({ type }: Choice): string {
    return groupNames[type];
  }

  /** Binds all components or, when the field of one can't be found, none. */
  protected choose({ choiceId: listId, text, type, isDraft }: Choice): Picked | undefined {
    // Returning undefined keeps the window open, so another list can be chosen.
    if (isDraft) return void UI.ghostMsg('Please upload this list first, under "Manage Lists".');
    const { template, nodes, propName } = this.inputs;
    // The name tells which of a component's lists is meant: "mpList" gives "mp", while "list"
    // leaves an empty text, which becomes null.
    const property = propName.slice(0, -"list".length) || null;
    const bindings = new Map<string, ListBinding | undefined>();
    for (const node of nodes) {
      const schemaKey = this.#schemaKeyOf(node, property);
      if (!schemaKey) return undefined;
      const saveCustomFields = Boolean(node.configs.saveCustomFields ?? node.configs.editor_saveCustomFields);
      const binding = { key: node.itemId, property, type: type as ListBinding["type"], saveCustomFields };
      // For the choice of nothing the key is still entered, with undefined. `apply` needs it to
      // find the `keyMap` rows whose reference must be cleared.
      bindings.set(schemaKey, listId ? { ...binding, listId } : undefined);
    }

    // Both the component and the property must match, so binding "list" leaves the "mp" binding of
    // the same component alone. A missing property counts as null.
    const isReplaced = (list: ListBinding) =>
      (list.property ?? null) === property && nodes.some(({ itemId }) => itemId === list.key);
    const apply = () => {
      // Old bindings are taken out before the new ones are added, so choosing again doesn't leave
      // two for one property. The undefined entries drop out here, but clear `listReference`
      // below.
      template.set({
        lists: [...template.lists.filter((list) => !isReplaced(list)), ...bindings.values()].filter(
          (list) => list !== undefined,
        ),
        keyMap: template.keyMap.map((row) =>
          bindings.has(row.key) ? { ...row, listReference: bindings.get(row.key) } : row,
        ),
        dirty: true,
      });
      for (const node of nodes) node.configure({ [propName]: listId && text });
    };
    return { apply };
  }

  async #loadLists(): Promise<void> {
    const { template, nodes } = this.inputs;
    // One tree list among the nodes is enough to leave out the data views for all of them.
    const offersDataViews = !nodes.some(({ type }) => type?.isTreeList);
    if (offersDataViews && !(await this.loadOrClose(() => DataViewLists.load()))) return;
    // The device holds only the lists that its templates use already. Without a connection, those are offered.
    if (Account.isLoggedIn()) await this.attempt(() => ListService.sync({ fullSync: true }));

    const choice = (type: ListBinding["type"], choiceId: string | null = null, text = "") =>
      new Choice({ type, choiceId, text });
    const dataViews = offersDataViews ? DataViewLists.records : [];
    // A managed list without a `listId` is offered under its record's `id`. With no `choiceId` it
    // would pass for the choice of nothing; `isDraft` makes `choose` refuse it.
    const choices = [
      choice("default", null, "(No List)"),
      ...Object.entries(builtInLists).map(([listId, text]) => choice("default", listId, text)),
      ...dataViews.map(({ dataViewId, name }) => choice("dataview", dataViewId, name)),
      ...Lists.records.map(({ id, listId, name }) =>
        listId
          ? choice("user", listId, name)
          : new Choice({ type: "user", choiceId: id, text: `${name} (not uploaded)`, isDraft: true }),
      ),
    ];
    await this.offer(
      choices,
      nodes.map(({ itemId }) => template.findListReference(itemId)?.listId),
    );
  }

  /** The key under which documents hold what is chosen from a component's list. */
  #schemaKeyOf({ itemId, xtype }: FormEditorNode, property: string | null): string | undefined {
    const { pages, keyMap } = this.inputs.template;
    const [found] = walkPages(pages, (component, _keys, _names, dataKey) =>
      component.itemId === itemId && component.xtype === xtype ? { component, dataKey } : undefined,
    );
    const values = (found && storedValuesOf(found.component)) ?? [];
    // A `listReferenceProperty` of true fits whichever property is being bound; otherwise it must
    // equal the property, such as "mp".
    const value = values.find(({ listReferenceProperty: of }) => of === true || of === property);
    // The key of the value is appended to the component's data key; without a matching value the
    // data key stands alone. The result counts only if `keyMap` has a row for it.
    const key = found?.dataKey && found.dataKey + (value?.key ?? "");
    if (keyMap.some((row) => row.key === key)) return key;
    const missing = found ? "datafield" : "component";
    raise({ msg: `List selector cannot find ${missing} for node "${itemId}"`, sourceClass: "ListSelector" });
  }
}
