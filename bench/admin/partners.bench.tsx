/*
 * Times the partner tree and the check of a pasted table against plain baselines. Both grids load
 * the same tree, the real one through a controller whose loading is replaced, so the rows need no
 * request. The search comparison keeps both grids drawn and relies on `compare` running its works
 * strictly in turn. The second test splits a table of 2,000 lines into cells and validates it
 * against a short and a long list of existing names.
 */
import { test } from "vitest";
import { page } from "vitest/browser";
import { PartnersController } from "../../src/admin/partners/PartnersController";
import { partnerColumns } from "../../src/admin/partners/partnerColumns";
import { validateTenantList } from "../../src/admin/wizard/validateTenantList";
import { TreeCollection } from "../../src/base/records/TreeCollection";
import { readTabSeparated } from "../../src/base/text/readTabSeparated";
import { ManagePartner } from "../../src/data/partners/ManagePartner";
import { GridModel } from "../../src/ui/grid/GridModel";
import { draw } from "../../src/ui/testing/draw";
import { compare } from "../compare";
import { drawNow } from "../draw";
import { boxedGrid, openAndClose } from "../grid/boxedGrid";

/** 100 partners, with 5 each, with 5 each: 3,100. */
function nodeOf(path: string, [count = 0, ...deeper]: number[]): Record<string, unknown> {
  // The id turns dots into f and is filled up with a to 24 characters, so the path 1.0.3 starts as
  // 1f0f3aaa. No path contains an a, which keeps the ids unique.
  return {
    clientId: path.replaceAll(".", "f").padEnd(24, "a"),
    name: `Société ${path}`,
    shortName: `S${path}`,
    codeName: `C-${path}`,
    labels: ["FABRIC"],
    tier: 2,
    country: "FRANCE",
    category: "supplier",
    connectedAt: "2024-02-12T08:00:00Z",
    leaf: !count,
    children: Array.from({ length: count }, (_, n) => nodeOf(`${path}.${n}`, deeper)),
  };
}
const tree = [{ ...nodeOf("1", [100, 5, 5]), expanded: true }];

function partnersGrid() {
  class Offline extends PartnersController {
    /**
     * Fills the tree from the constant instead of a request, and reports success with true.
     */
    override async loadOrClose() {
      this.partnerTree.loadData(tree);
      return true;
    }
  }
  return new Offline(undefined).grid;
}

function bareGrid() {
  const source = new TreeCollection(ManagePartner);
  source.loadData(tree);
  // Copies just these six settings, so whatever else `partnerColumns` defines stays out of the
  // baseline.
  const columns = partnerColumns(source).map(({ dataIndex, text, width, minWidth, hidden, tree }) => ({
    dataIndex,
    text,
    width,
    minWidth,
    hidden,
    tree,
  }));
  return new GridModel<ManagePartner>({ source, columns });
}

test("a tree of 3,000 partners in three levels", async () => {
  await page.viewport(1600, 1300);
  await compare("Open", {
    "bare tree": () => openAndClose(bareGrid()),
    partners: () => openAndClose(partnersGrid()),
  });

  const [bare, partners] = [bareGrid(), partnersGrid()];
  drawNow(() =>
    draw(
      <>
        {boxedGrid(bare)}
        {boxedGrid(partners)}
      </>,
    ),
  );
  let turn = 0;
  // Two calls in a row get the same term, so both works of a round search for the same text: turns
  // 0 and 1 give "1.10.", turns 2 and 3 give "1.11.". The closing dot leaves out the partner
  // itself and matches the 5 + 25 names below it.
  const term = () => `1.${10 + (Math.floor(turn++ / 2) % 80)}.`;
  const filterBy = (text: string) => bare.rows.filters.set("search", ({ name = "" }) => name.includes(text));
  await compare("Search", {
    "bare tree": () => drawNow(() => filterBy(term())),
    partners: () => drawNow(() => partners.search(term())),
  });
});

test("a pasted table of 2,000 organizations", async () => {
  const line = (n: number) =>
    `New ${n}\tN${n}\t${n}\tMain Street\tfrance\t123\tSupplier\t2\tt1,t2\tu${n}@new.example\tUser ${n}\tAdmin, Role 1`;
  const text = Array.from({ length: 2000 }, (_, n) => line(n)).join("\n");
  const many = <T,>(length: number, make: (n: number) => T) => Array.from({ length }, (_, n) => make(n));
  const settings = {
    templateData: many(100, (n) => ({ templateId: `t${n}`, syncSettings: [{}] })),
    roleData: many(20, (n) => ({
      roleId: `r${n}`,
      name: `Role ${n}`,
      templateIds: [`t${n}`],
      syncInject: true,
    })),
  };
  // Builds the existing names once, outside the measured function. They start with Old and the
  // pasted ones with New, so no two are equal.
  const against = (count: number) => {
    const tenantData = many(count, (n) => ({ name: `Old ${n}` }));
    return () => {
      const { isSuccess, errorMsg } = validateTenantList({
        ...settings,
        tenantData,
        values: readTabSeparated(text),
      });
      // A rejected table ends the test, so an early exit can't pass for a fast check.
      if (!isSuccess) throw new Error(errorMsg);
    };
  };
  await compare("Check", {
    "splitting into cells": () => readTabSeparated(text),
    "against 30 partners": against(30),
    "against 3,000 partners": against(3000),
  });
});
