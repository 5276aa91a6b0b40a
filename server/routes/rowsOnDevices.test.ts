/*
 * Tests what becomes of one document that two people have open in real forms at the same time,
 * with rows in panels, in tables and in panels within panels. Each step lets one device take the
 * document if it has none, edits its form at random and sometimes sends it. The expected outcome
 * comes from together, which joins three states: what the device started from, what it sends and
 * what the server held. cellsOf turns a document into such a state and fails on the way if a value
 * is in the wrong row.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../src/base/dates/clock.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { type Random, randomFrom } from "../../src/base/testing/randomFrom.ts";
import type { DynamicPanel } from "../../src/forms/controls/rows/DynamicPanel.ts";
import { Table } from "../../src/forms/controls/tables/Table.ts";
import { openTestForm } from "../../src/forms/runtime/testing/openTestForm.ts";
import type { BaseField } from "../../src/ui/fields/BaseField.ts";
import type { FormContent } from "../records/FormContent.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

/** What has been entered, by row and column: "r1>w2/x" is column x of wall w2 in room r1. */
type Cells = ReadonlyMap<string, string>;
type Opened = ReturnType<typeof openTestForm>;

/**
 * Rows in panels store their number, which lets cellsOf check that it fits the position.
 */
const number = { xtype: "counter", key: "no", saveValue: true };
const cells = ["id", "x", "y"].map((key) => ({ xtype: "textfield", key }));
const columns = cells.map(({ key }) => ({ xtype: "gridcol", key, editor: { xtype: "textfield" } }));
const panel = (key: string, ...items: PageComponent[]): PageComponent => ({
  ...{ xtype: "dynamicpanel", key, rows: 0 },
  items: [{ xtype: "container", items: [number, ...cells, ...items] }],
});
const table = (key: string): PageComponent => ({ xtype: "table", key, rows: 0, columns });
/**
 * Rooms hold walls, which are rows of a panel, and nails, which are rows of a table; tools is a
 * table on the page itself.
 */
const items = [panel("rooms", panel("walls"), table("nails")), table("tools")];
/**
 * The keys leave out row numbers: rooms.walls.x serves every wall of every room.
 */
const keyMap = ["rooms", "rooms.walls", "rooms.nails", "tools"].flatMap((part) =>
  ["no", "id", "x", "y"].map((column) => ({ key: `${part}.${column}`, type: "string" })),
);

let examples: Examples;
let templateId: string;
beforeAll(async () => {
  examples = await signInExamples();
  const template = { name: "Rooms", published: true, pages: [{ xtype: "page", items }], keyMap };
  templateId = (await examples.admin.post("template/", template)).json.templateId;
});
afterAll(() => examples.server.end());

const clock = new ManualClock();
beforeEach(() => setClock(clock));
afterEach(() => setClock());

test.each(Array.from({ length: 12 }, (_, round) => round + 1))(
  "what two open forms make of one document's rows meets as their names say (round %i)",
  async (seed) => {
    const random = randomFrom(seed * 7919);
    const { admin, inspector } = examples;
    // Documents of earlier versions and imports have rows without names.
    const rows = [
      "tools.0",
      "tools.1",
      "tools.2",
      "rooms.0",
      "rooms.1",
      "rooms.1.walls.0",
      "rooms.1.walls.1",
    ];
    // A row's first path serves as its id. It is only a label from then on and stays the same when
    // the row moves.
    const data = rows.map((row) => ({ k: `${row}.id`, v: row }));
    const path = `form/${(await inspector.post("form/", { templateId, data })).json.formId}`;
    const log: string[] = [];
    let present = cellsOf({ data }, log);
    const devices = [inspector, admin].map((client) => ({ client, taken: undefined as Taken | undefined }));
    for (let step = 0; step < 50; step++) {
      const device = devices[random(2)];
      const { client } = device;
      if (!device.taken) {
        // Takes the lock away, whoever holds it, so that both devices can have the document open
        // at once.
        await admin.delete(`${path}/lock`);
        const { id, ...document } = (await client.get(`${path}?applyLock=true`)).json;
        const opened = openTestForm(items, { document, template: { keyMap } });
        // The id stays with the form for as long as it is open, so a second sending from the same
        // form carries it again.
        device.taken = { id: `${seed}-${step}`, opened, before: present };
      }
      const { id, opened, before } = device.taken;
      for (let edits = random(5); edits >= 0; edits--)
        log.push(`${devices.indexOf(device)}: ${edit(opened, random, `${step}-${edits}`)}`);
      // About half of the steps end unsent, so edits pile up in one form while the other device
      // may send its own.
      if (random(2)) continue;

      const sent = opened.document.toStored() as unknown as FormContent;
      const own = cellsOf(sent, log);
      await admin.delete(`${path}/lock`);
      const { status, json } = await client.put(path, { ...sent, id, sentAt: step });
      log.push(`${devices.indexOf(device)} sends: ${status} ${json.message ?? ""}`);
      // Worked out before present is read anew, since it needs the state that the server had when
      // the copy arrived.
      const expected = together(before, own, present);
      if (status === 200) {
        present = cellsOf((await admin.get(path)).json, log);
        expect([...present].sort(), log.join("\n")).toEqual([...(expected ?? [])].sort());
        device.taken.before = own; // as if the answer had been lost
      } else {
        expect([status, expected], log.join("\n")).toEqual([409, undefined]);
      }
      // After a refusal the form is always given up. After a success about one in four stays open
      // and goes on from what it sent.
      if (status !== 200 || random(4)) {
        opened.controller.release();
        device.taken = undefined;
      }
    }
  },
);

interface Taken {
  id: string;
  opened: Opened;
  /**
   * What the server held when the form was opened, or what the form itself last sent with success.
   */
  before: Cells;
}

function edit({ find, form, document }: Opened, random: Random, unique: string): string {
  // Collected afresh for each edit, because rooms come, go and move, and with them the keys of
  // their walls and nails.
  const rooms = find<DynamicPanel>("rooms").children.map((_, room) => `rooms.${room}.`);
  const keys = ["rooms", "tools", ...rooms.flatMap((room) => [`${room}walls`, `${room}nails`])];
  const key = keys[random(keys.length)];
  const part = find<DynamicPanel | Table>(key);
  const isTable = part instanceof Table;
  const count = isTable ? part.rowCount : part.children.length;
  const [at, to] = [random(count || 1), random(count || 1)];
  // A table's cells are set through its records, while those of a panel have fields that can be
  // found by key.
  const enter = (column: string, value: string) => {
    if (isTable) part.source.records[at].set({ [column]: value });
    else find<BaseField>(`${key}.${at}.${column}`).setValue(value);
  };
  // An empty part can only get a row. Moves take a distance, not a target: from 3 to 1 is -2.
  const kind = count ? random(5) : 0;
  if (kind === 0) {
    if (isTable) part.insertRows(at);
    else part.addChild(at);
    // A new row needs its id at once, as later values are labelled with it.
    enter("id", unique);
  } else if (kind === 1) isTable ? part.deleteRows(at) : part.removeChild(at);
  else if (kind === 2) isTable ? part.moveRow(at, to - at) : part.moveChild(at, to - at);
  else enter(kind === 3 ? "x" : "y", `${document.getValue(`${key}.${at}.id`)}:${unique}`);
  form.takeTyped();
  return `${["insert", "remove", "move", "x", "y"][kind]} ${key}.${at} ${kind === 2 ? to : unique}`;
}

/** Each value says which row it was entered for, and each number where its row stands. */
function cellsOf({ data }: Pick<FormContent, "data">, log: string[]): Cells {
  const told = log.join("\n");
  const values = new Map(data.map(({ k, v }) => [k, String(v)]));
  const found = new Map<string, string>();
  for (const [key, value] of values) {
    // Splits rooms.1.walls.0.x into rooms.1., walls.0. and x. The lookahead takes an outer row
    // only if another row number follows, so rooms.1.x has none and gives rooms.1. and x.
    const [, outer = "", row, column] = /^(.+?\.\d+\.(?=.*\.\d))?(.+\.(?:\d+)\.)(.+)$/.exec(key) ?? [];
    const id = values.get(`${outer}${row}id`);
    if (column === "no") expect(Number(value), told).toBe(Number(row.split(".").at(-2)) + 1);
    else if (column !== "id") expect(value.split(":")[0], `${key}\n${told}`).toBe(id);
    // With the ids r1 and w2 the key rooms.1.walls.0.x becomes r1>w2/x. Numbers are left out
    // because they change with a row's position; ids stay in, so a row with nothing else still
    // counts as present.
    if (column !== "no") found.set(`${outer && `${values.get(`${outer}id`)}>`}${id}/${column}`, value);
  }
  return found;
}

/** The cells of all rows that are left, or nothing where two have changed one cell to something else. */
function together(before: Cells, own: Cells, present: Cells): Cells | undefined {
  const rowOf = (cell: string) => cell.split("/")[0];
  const [old, mine, theirs] = [before, own, present].map((state) => new Set([...state.keys()].map(rowOf)));
  const all = new Set([...before.keys(), ...own.keys(), ...present.keys()]);
  /** Who has removed a row, and whether the other has entered something in it since. */
  const fateOf = (row: string) => {
    // Only a row that was there before and is now missing on exactly one side has a fate. One that
    // both have removed drops out by itself, cell by cell.
    if (!old.has(row) || mine.has(row) === theirs.has(row)) return undefined;
    const other = mine.has(row) ? own : present;
    const isIn = (cell: string) => rowOf(cell) === row || cell.startsWith(`${row}>`);
    // Entries in rows within this one count too, so a changed wall keeps its room. Cells that the
    // other side has lost don't count.
    const stays = [...other].some(([cell, value]) => isIn(cell) && before.get(cell) !== value);
    return { left: stays ? other : new Map<string, string>() };
  };
  const joined = new Map<string, string>();
  for (const cell of all) {
    const row = rowOf(cell);
    // The room's fate comes first: if it was removed, that decides for its walls as well, whatever
    // happened to them.
    const fate = fateOf(row.split(">")[0]) ?? fateOf(row);
    const [was, is, others] = [before, own, present].map((state) => state.get(cell));
    if (!fate && is !== was && others !== was && is !== others) return undefined;
    // If a cell was r1:1, is unchanged here and r1:2 on the server, r1:2 stays; if it was changed
    // here, the value from here does.
    const value = fate ? fate.left.get(cell) : is === was ? others : is;
    if (value !== undefined) joined.set(cell, value);
  }
  return joined;
}
