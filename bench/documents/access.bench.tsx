/*
 * Times the access manager for 100 documents against a bare grid with the same people. Answers are
 * kept as JSON texts, so opening the manager includes parsing and merging them, while the bare
 * grid gets rows merged beforehand. The later comparisons work on one drawn pair of grids. For the
 * manager they also read the state that its window shows, so those costs count too.
 */
import { test } from "vitest";
import { page } from "vitest/browser";
import { Collection } from "../../src/base/records/Collection";
import { FormIO } from "../../src/data/remoteForms/FormIO";
import { FormAccessMember } from "../../src/data/sharing/FormAccessMember";
import { UserProfiles } from "../../src/data/users/UserProfiles";
import { AccessMembers } from "../../src/documents/access/AccessMembers";
import { accessGrid } from "../../src/documents/access/accessGrid";
import { type Grant, mergeGrants, withAccess } from "../../src/documents/access/grants";
import { GridModel } from "../../src/ui/grid/GridModel";
import { draw } from "../../src/ui/testing/draw";
import { drawNow } from "../draw";
import { boxedGrid, openAndClose } from "../grid/boxedGrid";
import "../../src/ui/theme/base.css";
import { compare } from "../compare";

const users = Array.from({ length: 200 }, (_, n) => ({
  userId: `u${n}`,
  name: `User ${n}`,
  email: `${n}@x.example`,
}));
const forms = Array.from({ length: 100 }, (_, n) => new FormIO({ formId: `f${n}` }));
/** The server's answers. Every second user's access differs between the documents. */
const answers = forms.map((_, form) =>
  JSON.stringify(
    users.map(({ userId }, n) => ({
      userId,
      view: true,
      edit: n % 2 === 0 || form % 2 === 0,
      endDate: n % 4 ? null : "2030-01-01T12:00:00Z",
      endCount: null,
    })),
  ),
);

/**
 * Parses all answers anew on each call and gives a map from the form id to its grants by user, so
 * f0 leads to a map with u0 to u199.
 */
function readAnswers() {
  const byUser = (grants: Grant[]) => new Map(grants.map((grant) => [grant.userId, grant]));
  return new Map(answers.map((answer, form) => [`f${form}`, byUser(JSON.parse(answer))]));
}

/**
 * Merged once, outside any measurement, as the rows of the bare grid.
 */
const rows = mergeGrants(readAnswers());

function bareGrid() {
  const source = new Collection(FormAccessMember);
  source.loadData(rows);
  const fields = ["applyToAll", "userId", "view", "edit", "endCount", "endDate"] as const;
  return new GridModel({ source, columns: fields.map((dataIndex) => ({ dataIndex, text: dataIndex })) });
}

/**
 * `show` fills the members before the grid is made from them.
 */
function manager() {
  const members = new AccessMembers(forms);
  members.show(readAnswers());
  return { members, grid: accessGrid(members) };
}

test("the access manager for 100 documents with 200 people each", async () => {
  await page.viewport(1024, 1300);
  // Loads the icon font beforehand, so that fetching it doesn't fall into the first measured
  // opening.
  await document.fonts.load("1rem FontAwesome", "\uf078");
  UserProfiles.loadData(users);
  await compare("Open", {
    "bare grid, the merged rows": () => openAndClose(bareGrid()),
    "access manager, from 100 answers": () => openAndClose(manager().grid),
  });

  const [bare, { members, grid }] = [bareGrid(), manager()];
  drawNow(() =>
    draw(
      <>
        {boxedGrid(bare)}
        {boxedGrid(grid)}
      </>,
    ),
  );
  // Reads what the window's bottom bar shows, as each change makes it do.
  const change = (work: () => unknown) => [drawNow(work), members.isModified, members.areAllGranted];
  // Uses the row's own `delete` as the new access: a row marked for deletion is granted access
  // again, and any other row loses it.
  const tick = ({ rows }: GridModel<FormAccessMember>) =>
    rows.records[0].set(withAccess(rows.records[0].delete));
  await compare("One tick", {
    "bare grid": () => drawNow(() => tick(bare)),
    "access manager": () => change(() => tick(grid)),
  });

  // Changes all rows in one batch and draws once, to be comparable with the manager's single call
  // for everyone.
  const eachBare = (work: (member: FormAccessMember) => void) =>
    drawNow(() => bare.rows.batch(() => bare.rows.records.forEach(work)));
  // The works run in this order in every round, and revoking and granting both end in a revert, so
  // the next round starts from unmodified rows. All ratios refer to the bare grid's revoke, the
  // first work.
  await compare("Grant or revoke for all, and revert", {
    "bare grid, revoke": () => eachBare((member) => member.set(withAccess(false))),
    "access manager, revoke": () => change(() => members.setAll(false)),
    "bare grid, grant": () => eachBare((member) => member.set(withAccess(true))),
    "access manager, grant": () => change(() => members.setAll(true)),
    "bare grid, revert": () => eachBare((member) => member.reject()),
    "access manager, revert": () => change(() => members.revert()),
  });
});
