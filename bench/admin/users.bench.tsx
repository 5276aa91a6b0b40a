/*
 * Times the users window and a workflow's key picker against plain baselines. The same 3,000 users
 * go into a bare grid and into the real window, whose loading is replaced. Roles are loaded before
 * either grid is made, because the measured changes to the window go through the roles, while the
 * bare grid has the level written into its user rows. The second test collects the keys of 500
 * templates, once by a simple loop and once through the workflow options.
 */
import { test, vi } from "vitest";
import { page } from "vitest/browser";
import { UsersController } from "../../src/admin/rights/UsersController";
import { userColumns } from "../../src/admin/rights/userColumns";
import { WorkflowGrid } from "../../src/admin/workflows/WorkflowGrid";
import { WorkflowOptions } from "../../src/admin/workflows/WorkflowOptions";
import { workflowTypes } from "../../src/admin/workflows/workflowTypes";
import { Collection } from "../../src/base/records/Collection";
import { Roles } from "../../src/data/roles/Roles";
import { Templates } from "../../src/data/templates/Templates";
import { ManageUser } from "../../src/data/users/ManageUser";
import type { ColumnSettings } from "../../src/ui/grid/columns/ColumnSettings";
import { GridModel } from "../../src/ui/grid/GridModel";
import { draw } from "../../src/ui/testing/draw";
import { compare } from "../compare";
import { drawNow } from "../draw";
import { boxedGrid, openAndClose } from "../grid/boxedGrid";

const levels = ["", "All", "Own", "Ownerless"];
/**
 * The levels repeat every four roles, beginning with the empty one for r0.
 */
const roles = Array.from({ length: 50 }, (_, n) => ({
  roleId: `r${n}`,
  name: `Role ${n}`,
  view: levels[n % 4],
  edit: "Own",
}));
/**
 * The first eight digits of an id count up and zeros fill it to 24, so n = 10 starts with
 * 6500000a. Every user has r0 and one role from r1 to r49, with n = 49 coming back to r1. A change
 * to r0 therefore concerns all 3,000 users.
 */
const users = Array.from({ length: 3000 }, (_, n) => ({
  userId: (0x65000000 + n).toString(16).padEnd(24, "0"),
  email: `user${n}@vexo.example`,
  name: `User ${n}`,
  userRoleIds: ["r0", `r${1 + (n % 49)}`],
}));

/** The window without the network: lists come at once, and writes are never answered. */
class Offline extends UsersController {
  override async loadOrClose() {
    this.users.loadData(users);
    return true;
  }
}

function bareGrid() {
  const source = new Collection(ManageUser, { storage: ManageUser.storage(), writesAtOnce: true });
  source.loadData(users);
  const columns = userColumns(() => {}).map(
    ({ dataIndex, text, width, hidden, cellWrap }): ColumnSettings<ManageUser> => ({
      dataIndex,
      text,
      width,
      hidden,
      cellWrap,
    }),
  );
  return new GridModel({ source, columns });
}

test("the users window with 3,000 users and 50 roles", async () => {
  await page.viewport(1600, 1300);
  // Has to be in place before the roles are loaded and the grids made, so that no later call of
  // `fetch` goes out.
  vi.stubGlobal("fetch", () => new Promise(() => {}));
  Roles.loadData(roles);
  await compare("Open", {
    "bare grid": () => openAndClose(bareGrid()),
    users: () => openAndClose(new Offline(undefined).grid),
  });

  const [bare, { grid }] = [bareGrid(), new Offline(undefined)];
  drawNow(() =>
    draw(
      <>
        {boxedGrid(bare)}
        {boxedGrid(grid)}
      </>,
    ),
  );
  let turn = 0;
  // Skips the empty level and cycles through the other three. Two works share the counter, so each
  // moves on by two per round and never gets the level it had the time before: the first gets All,
  // Ownerless, Own.
  const next = () => levels[1 + (turn++ % 3)];
  const setBare = (from: number, to: number) => {
    const view = next();
    // One level is chosen for the whole range, and the batch joins the changes of its rows.
    bare.rows.batch(() => {
      for (const user of bare.rows.records.slice(from, to)) user.set({ view });
    });
  };
  await compare("Change a level of a role that every user has", {
    "bare grid, the rows in view": () => drawNow(() => setBare(0, 25)),
    users: () => drawNow(() => Roles.records[0].set({ view: next() })),
  });

  const { records } = grid.rows;
  const columns = grid.columns.shown.filter(({ id }) => id === "view");
  await compare("Fill a right down 500 rows", {
    "bare grid": () => drawNow(() => setBare(0, 501)),
    users: () =>
      drawNow(() => {
        // The first row gets a new level, then the event passes that single cell as the source and
        // the rows 0 to 500 as the extended range. That makes 500 rows below the first, the same
        // range that the baseline sets.
        records[0].set({ view: next() });
        grid.events.fire(
          "beforeselectionextend",
          { records: [records[0]], columns },
          { records: records.slice(0, 501), columns },
        );
      }),
  });
});

test("a workflow's key picker with 500 templates of 1,000 fields", async () => {
  const keyMap = Array.from({ length: 1000 }, (_, n) => ({
    key: `k${n}`,
    name: `Field ${n}`,
    type: "string",
  }));
  Templates.loadData(Array.from({ length: 500 }, (_, n) => ({ id: `${n}`, templateId: `t${n}`, keyMap })));
  const { Class } = new WorkflowGrid(workflowTypes.emails, "client", new WorkflowOptions()).settings.source;
  const workflow = new Class({ targetType: "client" });
  await compare("List the keys of all templates", {
    "a set of them": () => {
      const keys = new Set<string>();
      // Visits 500 × 1,000 keys, but the set ends with 1,000, as all templates have the same keys.
      for (const template of Templates.records) for (const { key } of template.keyMap) keys.add(key);
    },
    // New options in each run keep anything stored on an instance from helping the next run.
    picker: () => new WorkflowOptions().keysFor(workflow),
  });
});
