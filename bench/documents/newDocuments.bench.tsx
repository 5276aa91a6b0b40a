/*
 * Compares grids, a drag in the templates tab and the creation of documents with simpler baselines
 * that do comparable work. Each test builds its data up front and hands compare a set of named
 * cases. The first draws its grids and takes them away within a case, while the second keeps both
 * lists on the page and reorders them from run to run. The login is stubbed for the whole module,
 * and the second and third tests each put their own answer in place of fetch before anything asks
 * for it.
 */
import { memo, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { test, vi } from "vitest";
import { Account } from "../../src/core/session/Account";
import { FormService } from "../../src/data/documents/FormService";
import { Forms } from "../../src/data/documents/Forms";
import { Template } from "../../src/data/templates/Template";
import { Templates } from "../../src/data/templates/Templates";
import { RowPickerController } from "../../src/documents/newform/RowPickerController";
import { RowRecord } from "../../src/portal/dataviews/RowRecord";
import { templateOrder } from "../../src/portal/templates/TemplateOrder";
import { TemplatesController } from "../../src/portal/templates/TemplatesController";
import { GridModel } from "../../src/ui/grid/GridModel";
import { Grid } from "../../src/ui/grid/view/Grid";
import { draw, drawNow } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";

const range = (count: number) => Array.from({ length: count }, (_, index) => index);
/**
 * Makes a new Response at each call, since the body of a Response can be read only once and the
 * batch below asks 100 times.
 */
const answer = (body: object) =>
  new Response(JSON.stringify(body), { headers: { "content-type": "application/json" } });
vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);

test("the rows of a table of 1,000 rows and 15 columns", async () => {
  const names = range(15).map((index) => `c${index}`);
  const records = range(1000).map((row) =>
    Object.fromEntries(names.map((name) => [name, `${name} of ${row}`])),
  );
  // Ties each column to a key with the table's prefix: c3 becomes "tbl.c3". The prefix has to
  // agree with pluckKey below, and the field mappings map each such key to itself.
  const keyMap = names.map((name) => ({ key: `tbl.${name}`, name, type: "string" }));
  const fieldMappings = Object.fromEntries(keyMap.map(({ key }) => [key, key]));
  const inputs = { records, pluckKey: "tbl", fieldMappings, template: new Template({ keyMap } as never) };
  // Builds records and model anew at each call, so their cost counts as it does for the
  // controller. Columns with an index above 10 are hidden, which leaves c0 to c10, 11 of the 15,
  // in view.
  const plainGrid = () =>
    new GridModel<RowRecord>({
      source: { records: records.map((row) => new RowRecord(row)) },
      columns: names.map((name, index) => ({
        id: name,
        text: name,
        value: (row) => row.get(name),
        width: 100,
        hidden: index > 10,
      })),
    });
  await compare("Open the row selection", {
    "the same grid": () => show(<Grid grid={plainGrid()} />)(),
    "row selection": () => show(<Grid grid={new RowPickerController(inputs).grid} />)(),
  });
});

test("one template dragged among 500 in 40 groups", async () => {
  // Waits for the glyph font first, so that its loading and the layout that follows don't fall
  // into a measured drag.
  await document.fonts.load("1rem FontAwesome", "\uf078");
  vi.stubGlobal("fetch", async () => answer({}));
  const pages = [
    {
      xtype: "page",
      items: range(100).map((index) => ({
        xtype: "textfield",
        key: `k${index}`,
        fieldLabel: `Field ${index}`,
      })),
    },
  ];
  // Dividing by 12.5 gives 40 groups of 13 and 12 templates in turn: 0 to 12 fall into Group 100,
  // 13 to 24 into Group 101, and 499 into Group 139. Counting from 100 keeps three digits, so the
  // names sort alike as texts and as numbers.
  Templates.loadData(
    range(500).map((index) => ({
      id: `t${index}`,
      templateId: `t${index}`,
      name: `Template ${index}`,
      group: `Group ${100 + Math.floor(index / 12.5)}`,
      index,
      pages,
    })),
  );
  const tab = new TemplatesController(undefined);
  const { rows } = tab.grid;
  rows.openGroups(() => true);
  const hide = show(<Grid grid={tab.grid} />);
  const plain = createRoot(document.body.appendChild(document.createElement("div")));
  let listed = Templates.records.map(({ name, group = "", index }) => ({ name, group, index }));
  // Counts the slots the grid has drawn, so that the baseline draws as many rows. This has to come
  // after show, as there are none to count before.
  const drawn = document.querySelectorAll(".grid-slot").length;

  // The values are the places dragged from; the target is the first row. Place 9 lies in the first
  // group of 13, while 499 is the last, so each template gets a new index.
  const drags = { "within its group": 9, "from the end to the top, so that all are numbered anew": 499 };
  for (const [way, from] of Object.entries(drags))
    await compare(`Drag a template ${way}`, {
      "plain React, which stores nothing": () => {
        // Works on the order the previous run left, as listed is assigned again below. toSpliced
        // copies, so the template isn't lost from the old array while the new one is put together.
        const order = [listed[from], ...listed.toSpliced(from, 1)];
        listed = order.map((template, index) => ({ ...template, index }));
        // The text is dropped: the baseline bears the cost of serialising the list but keeps
        // nothing.
        JSON.stringify(listed);
        drawNow(() => plain.render(<PlainTemplates templates={listed.slice(0, drawn)} />));
      },
      "templates tab": () => {
        // Reads the records in each run, because the last move changed which template is at a
        // place.
        const { records } = rows;
        const move = { template: records[from], target: records[0], position: "before" } as const;
        // drawNow doesn't wait for a promise, so a case covers what the move does before it
        // returns, and the drawing of that.
        drawNow(() => void templateOrder.move(records, move));
      },
    });
  hide();
  plain.unmount();
  tab.end();
});

test("a batch of 100 new documents with 100 values each, from a server that takes no time", async () => {
  const form = {
    templateId: "t1",
    data: range(100).map((index) => ({ k: `k${index}`, v: `Value ${index}` })),
  };
  // Replaces the stub of the test before. Each request gets the same form, whichever id it is for.
  vi.stubGlobal("fetch", async () => answer({ form }));
  const forms = range(100).map((index) => ({ formId: `f${index}` }));
  await compare(
    "Create a batch",
    {
      "fetched and stored plainly": () =>
        Promise.all(
          forms.map(async ({ formId }) =>
            localStorage.setItem(formId, JSON.stringify(await (await fetch("/")).json())),
          ),
        ),
      "as documents of the device": async () => {
        // The ids f0 to f99 return in each run, so the forms are reset before the batch. The reset
        // counts as part of the measured time.
        Forms.reset();
        await FormService.getMerge({ forms, mergeOptions: {}, isBatchCreate: true });
      },
    },
    7,
  );
  localStorage.clear();
});

/** The visible rows as the tab shows them, with its styles, but with nothing else than React. */
function PlainTemplates({ templates }: { templates: { name: string; group: string }[] }) {
  return (
    <div className="vexo-grid" style={{ height: 600 }}>
      {templates.map(({ name, group }) => (
        <PlainTemplate key={name} name={name} group={group} />
      ))}
    </div>
  );
}

/**
 * Both props are strings, so memo skips rows that merely moved. After a drag from place 499, React
 * renders the one row that came in at the top and drops the one pushed out at the end.
 */
const PlainTemplate = memo(({ name, group }: { name: string; group: string }) => (
  <div className="grid-row" style={{ gridTemplateColumns: "1fr 170px 50px 60px", flex: "0 0 33px" }}>
    <div className="grid-cell">{name}</div>
    <div className="grid-cell">{group}</div>
    {["\uf0ad", "\uf067"].map((glyph) => (
      <div key={glyph} className="grid-cell">
        <button type="button" className="grid-action glyph">
          {glyph}
        </button>
      </div>
    ))}
  </div>
));

/** Draws content in a box of 600 px. Returns the function that takes it away. */
function show(content: ReactNode): () => void {
  // close uses no "this", so it can be handed out without the object it came in.
  return draw(content, "height: 600px").close;
}
