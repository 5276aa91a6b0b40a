/*
 * Measures the way from a server's JSON text to a drawn list of 10,000 documents. One side parses
 * the text, loads it into a collection and draws a grid over it; the other parses it and maps it
 * to rows for `PlainTable`. Both start from the text in each run, so nothing parsed earlier is
 * reused.
 */
import { test } from "vitest";
import { Collection } from "../../src/base/records/Collection";
import { FormIO } from "../../src/data/remoteForms/FormIO";
import { GridModel } from "../../src/ui/grid/GridModel";
import { Grid } from "../../src/ui/grid/view/Grid";
import { draw } from "../draw";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";
import { PlainTable } from "./PlainTable";

const shown = [
  "title",
  "templateId",
  "sortDate",
  "lastChange",
  "formId",
  "creatorUUID",
  "tags",
  "divs",
] as const;

/**
 * Made once, outside the measured time. The titles are out of order but each number comes up once,
 * as 7919 and 10,000 share no divisor: index 1 gives 7919, index 2 gives 5838.
 */
const json = JSON.stringify(
  Array.from({ length: 10_000 }, (_, index) => ({
    formId: `f${index}`,
    templateId: `t${index % 40}`,
    title: `Inspection ${(index * 7919) % 10_000}`,
    sortDate: new Date(1.7e12 + index * 6e4).toISOString(),
    lastChange: new Date(1.7e12 + index * 7e4).toISOString(),
    creatorUUID: `u${index % 90}`,
    editable: true,
    parentIds: [`f${index - 1}`],
    divs: ["Europe"],
    tags: ["approved"],
    tagInfo: { approved: { name: "Approved", bgColor: "#2E7D32" } },
    partners: [],
    files: [],
    data: [
      { k: "order", v: `FO-${index}` },
      { k: "result", v: "Accepted" },
    ],
  })),
);

test("a list of 10,000 documents, from the server's JSON", async () => {
  const open = () => {
    const source = new Collection(FormIO);
    source.loadData(JSON.parse(json));
    const grid = new GridModel<FormIO>({
      source,
      columns: shown.map((name) => ({ dataIndex: name, text: name, width: 120 })),
    });
    const page = draw(
      <div style={{ height: 600 }}>
        <Grid grid={grid} />
      </div>,
    );
    // Must be counted before the page closes. The first call uses the number to have the baseline
    // draw as many rows.
    const rows = page.element.querySelectorAll(".grid-row").length;
    page.close();
    return rows;
  };
  const drawn = open();
  await compare(`Open 10,000 documents from JSON, ${drawn} rows drawn`, {
    "plain React": () => {
      const documents: Record<string, string>[] = JSON.parse(json);
      // The values follow the order of `shown`, so both sides have the same columns.
      const rows = documents.map((each, id) => ({ id, values: shown.map((name) => each[name]) }));
      draw(<PlainTable rows={rows} drawn={drawn} />).close();
    },
    Vexo: open,
  });
});
