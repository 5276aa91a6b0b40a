/*
 * Takes a template with the toolbox components through seeded random actions of the designer and
 * checks it after each one. The data and shown values of a document are taken before the first
 * action, and later openings are compared with them. A step selects a node, then runs an action on
 * it or takes back the last one. The page has to be painted without a broken control, and while
 * the template has no fault, its documents and names are checked too. Which component each name
 * means is carried on from step to step.
 */
import { expect, test, vi } from "vitest";
import { keyAfter } from "../base/templates/keyAfter";
import { groupIds, idsIn } from "../base/templates/movedKeys";
import { placeFault } from "../base/templates/placeFault";
import { designFault } from "../base/templates/schemaFault";
import { randomFrom } from "../base/testing/randomFrom";
import { removeKeyIndices } from "../base/text/strings";
import { Lists } from "../data/lists/Lists";
import type { Template } from "../data/templates/Template";
import { openTestForm } from "../forms/runtime/testing/openTestForm";
import { BaseField } from "../ui/fields/BaseField";
import { painted } from "../ui/painted";
import { draw } from "../ui/testing/draw";
import { UI } from "../ui/UI";
import { componentCatalog } from "./catalog/componentCatalog";
import { toolboxGroups } from "./catalog/toolbox";
import Designer from "./Designer";
import { NodeSelector } from "./filter/NodeSelector";
import type { FormEditorNode } from "./page/FormEditorNode";
import { drop, edit, openDesigner, pageOf, tool } from "./testing/openDesigner";

const STEPS = 60;

/** What people enter, by the type of the field. */
const entries: Readonly<Record<string, unknown>> = {
  textfield: "Text",
  textarea: "Long text",
  numberfield: 5,
  datefield: "2026-12-24",
  timefield: "10:30",
  touchslider: 3,
  checkbox: true,
  combo: "R",
  "vexo-treecombo": "R",
  "vexo-tagfield": ["R"],
};

/** A template with one of everything, which names each of its fields wherever fields are named. */
function designEverything() {
  const opened = openDesigner([pageOf([]), pageOf([], { itemId: "_two" })]);
  const { designer, editor, template } = opened;
  for (const xtype of Object.values(toolboxGroups).flat()) {
    const row = tool(editor, xtype);
    // The tree is read again for every type, so a component can land in one that was dropped
    // before it, as a column does in a table.
    const holder = designer.tree.nodes.find((node) => node.accepts(row));
    drop(editor, row, holder);
  }
  Lists.loadData([{ id: "l", listId: "l", valueField: true, items: [{ id: "1", t: "Red", v: "R" }] }]);
  const listed = designer.tree.nodes.filter(({ configs }) => "list" in configs);
  template.set({ lists: listed.map(({ itemId }) => ({ key: itemId, listId: "l", type: "user" })) });
  const keys = new Set(template.keyMap.map(({ key }) => key));
  const fields = idsIn(template.pages).filter(({ id }) => keys.has(id));
  // Position ties these together: namedBy splits the title at the commas that join puts in, and
  // finds a first value by its number. A field with key "a.b" at position 3 gives {a.b} in title,
  // formula and rule, and the first value 3 under "a.0.b".
  template.set({
    titleTpl: fields.map(({ id }) => `{${id}}`).join(),
    calculations: fields.map(({ id }, at) => ({ type: "variable", display: `{v${at}}`, formula: `{${id}}` })),
    conditionalStyles: fields.map(({ id }) => ({ rule: `{${id}}`, fields: [id], style: {}, config: {} })),
    defaultData: [{ name: "", data: fields.map(({ id }, v) => ({ k: id.replaceAll(".", ".0."), v })) }],
  });
  return { ...opened, fields: fields.map(({ itemId }) => itemId) };
}

/** The keys that a template names: in each place where it does, for each field. A first value can be gone. */
function namedBy({ titleTpl = "", calculations, conditionalStyles, defaultData }: Template) {
  const inBraces = (text = "") => text.slice(1, -1);
  // Looked up by value and not by place in the list, because entries can drop out: one that is
  // gone gives undefined, and the others still match their fields.
  const firstKeys = new Map(defaultData[0].data.map(({ k, v }) => [v, removeKeyIndices(k)]));
  return {
    title: titleTpl.split(",").map(inBraces),
    formulas: calculations.map(({ formula }) => inBraces(formula)),
    rules: conditionalStyles.map(({ rule }) => inBraces(rule)),
    targets: conditionalStyles.flatMap(({ fields }) => fields),
    firstValues: calculations.map((_, at) => firstKeys.get(at)),
  };
}

/** Opens a document of the template, and fills it in when it is new. Returns what it holds and shows then. */
function openDocument(
  { pages, repeaters, lists, calculations, conditionalStyles }: Template,
  data?: object[],
) {
  // Title and first values are not passed on. The entries are copied, so a form that sets a value
  // in one leaves the caller's `data` as it was, which is opened again after later steps.
  const {
    form,
    document,
    pages: drawn,
  } = openTestForm([], {
    template: { pages, repeaters, lists, calculations, conditionalStyles },
    document: { data: data?.map((entry) => ({ ...entry })) ?? [] },
  });
  const fields = form.componentsOf(BaseField).filter(({ type, dataKey }) => dataKey && type in entries);
  if (!data) for (const field of fields) field.setValue(entries[field.type]);
  form.takeTyped();
  // The label joins component, key and type, so a field that was converted or got another key
  // counts as a different one and is not compared with what it showed before. Values become text:
  // ["R"] and "R" read the same.
  const shown = fields.map(({ itemId, dataKey, type, value }) => [
    `${itemId} ${dataKey} ${type}`,
    `${value}`,
  ]);
  drawn.destroy();
  return { data: document.data, shown: Object.fromEntries(shown) as Record<string, string> };
}

test.each([1, 2, 3, 4, 5, 6])(
  "whatever is clicked in the designer, pages are drawn, documents open, and names keep their meaning (round %i)",
  async (seed) => {
    vi.spyOn(UI, "alert").mockResolvedValue();
    const random = randomFrom(seed);
    const pick = <T,>(from: readonly T[]): T => from[random(from.length)];
    const { designer, editor, template, fields } = designEverything();
    const { tree, canvas } = designer;
    // Has to be taken before the first action, as it stands for a document from before the
    // changes.
    const stored = openDocument(template);
    // Each place gets its own copy of the list, as checkNames replaces entries for one place
    // without touching the others.
    const meant = new Map(Object.keys(namedBy(template)).map((place) => [place, [...fields]]));
    draw(<Designer.Draw controller={designer} />);
    editor.rawSettingsEnabled = true;

    /** Does to a component what the designer offers. Returns how it is taken back. */
    const clicks: Record<string, (node: FormEditorNode) => unknown> = {
      async convert(node) {
        const { xtype, parent, type } = node;
        const types = [...componentCatalog.keys()].filter(
          (to) => NodeSelector.isInConversionList(to) && parent?.accepts({ xtype: to }),
        );
        // A field holds nothing of what is in a box.
        const boxes = types.filter((to) => !componentCatalog.get(to)?.leaf);
        // A leaf can become any of the types and be turned back. A box does so only when random(4)
        // gives 0, and then offers no way back; otherwise it becomes another box, and its old type
        // can be restored.
        const keepsAll = type?.leaf || random(4) > 0;
        await editor.switchComponents(pick(type?.leaf || !keepsAll ? types : boxes));
        return keepsAll && (() => editor.switchComponents(xtype));
      },
      move(node) {
        const { parent, withDescendants } = node;
        drop(
          editor,
          node,
          pick(tree.nodes.filter((to) => to.accepts(node) && !withDescendants.includes(to))),
        );
        return () => drop(editor, node, parent);
      },
      async cut() {
        // Copied before it is removed, because taking back the cut means pasting that copy with
        // its identity kept.
        editor.copyNodes();
        await editor.removeNodes();
        return () => editor.pasteNodes({ keepIdentity: true });
      },
      copyAndPaste() {
        const used = template.usedKeys;
        editor.copyNodes();
        editor.pasteNodes();
        const pasted = editor.selected.flatMap(({ withDescendants }) => withDescendants);
        expect(pasted.filter(({ ownKey }) => ownKey && used.includes(ownKey))).toEqual([]);
      },
      pasteWithIdenticalKey: () => void editor.pasteNodes({ keepIdentity: true }),
      changeKey(node) {
        const { ownKey } = node;
        if (!ownKey) return;
        // An exchange takes a key that some component already has, possibly this one, and only
        // happens in a template without a fault. Otherwise the key starts at nextKey and moves on
        // by 0 to 4 keys.
        const isExchange = random(2) && !designFault(template);
        let key = isExchange
          ? pick(tree.nodes.flatMap((each) => each.ownKey ?? []))
          : (template.nextKey ?? "a");
        for (let ahead = isExchange ? 0 : random(5); ahead > 0; ahead -= 1) key = keyAfter(key);
        edit(editor, node, "ownKey", key);
        return () => edit(editor, node, "ownKey", ownKey);
      },
    };

    const checkDocuments = () => {
      const filled = openDocument(template);
      expect(openDocument(template, filled.data).shown).toEqual(filled.shown);
      // The old data under the changed template: no stored entry may be lost, even when its field
      // is gone, and a field that still has the same label has to show its old value.
      const { data, shown } = openDocument(template, stored.data);
      expect(data).toEqual(expect.arrayContaining(stored.data));
      const known = Object.entries(shown).filter(([field]) => field in stored.shown);
      expect(stored.shown).toMatchObject(Object.fromEntries(known));
    };

    const checkNames = () => {
      const ids = idsIn(template.pages);
      // The same pairs, read both ways: owners gives the components that have a key, keys gives
      // the data keys of a component.
      const [owners, keys] = [groupIds(ids, "id", "itemId"), groupIds(ids, "itemId", "id")];
      for (const [place, names] of Object.entries(namedBy(template)))
        for (const [at, name = ""] of names.entries()) {
          const found = owners.get(name.replace(/\._$/, "")); // of several choices
          const items = meant.get(place)!;
          // No first value follows a field into rows.
          const isInReach = (key: string) =>
            place !== "firstValues" || key.split(".").length === name.split(".").length;
          const has = keys.get(items[at])?.filter(isInReach) ?? [];
          // Only what has no key of its own is named by one that nothing has: editors mark that.
          if (!found)
            expect(
              name && has.some((key) => owners.get(key)?.length === 1),
              `${place}: {${name}}`,
            ).toBeFalsy();
          if (!found) continue;
          if (!has.length) items[at] = found[0]; // who gets the key of a field that is gone takes its place
          expect(found, `${place}: {${name}}`).toContain(items[at]);
        }
    };

    let undo: unknown;
    for (let step = 0; step < STEPS; step += 1) {
      if (random(8) === 0) canvas.setCard(random(template.pages.length));
      const nodes = tree.nodes.slice(1);
      const isFaulty = designFault(template) !== undefined;
      const twins = nodes.filter(
        ({ dataKey }) => dataKey && nodes.filter((each) => each.dataKey === dataKey).length > 1,
      );
      const boxes = nodes.filter(({ children }) => children.length);
      // While there is a fault, a component that shares its data key with another is taken.
      // Otherwise two picks in three are from all nodes, and one is from those with children. An
      // empty list gives undefined, which ends the step.
      const node = pick(isFaulty && twins.length ? twins : random(3) ? nodes : boxes);
      if (!node) continue;
      editor.select([node]);
      // Only the latest action can be taken back, one time in four, and only if it returned a
      // function. With a fault, new actions are limited to the two that can remove a double key.
      if (typeof undo === "function" && random(4) === 0) undo = await undo();
      else undo = await clicks[pick(isFaulty ? ["changeKey", "cut"] : Object.keys(clicks))](node);

      await painted();
      expect(canvas.activePage?.element?.isConnected).toBe(true);
      expect(document.querySelector(".broken-control")).toBeNull();
      if (designFault(template) ?? placeFault(template.pages)) continue; // the server refuses it, with this reason
      checkDocuments();
      checkNames();
    }
  },
  180_000,
);
