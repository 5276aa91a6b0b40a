/*
 * Runs the shared collections, and services that work beside them, against a server that is
 * connected once for all tests here. Changing a record is enough to have it written, with no call
 * to save, so the tests wait for a visible effect before they go on. The noted requests are
 * emptied before each test, but the records in the collections carry over to the next one.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { collectionById } from "../base/records/registry";
import "./sharedCollections";
import { AttachmentTypes } from "./attachmentTypes/AttachmentTypes";
import { FormGroupService } from "./formGroups/FormGroupService";
import { FormGroups } from "./formGroups/FormGroups";
import { Partners } from "./partners/Partners";
import { FormIO } from "./remoteForms/FormIO";
import { FormsRemote } from "./remoteForms/FormsRemote";
import { FormsRemoteChildren } from "./remoteForms/FormsRemoteChildren";
import { Role } from "./roles/Role";
import { Roles } from "./roles/Roles";
import { Tag } from "./tags/Tag";
import { Tags } from "./tags/Tags";
import { TaskEventTypes } from "./taskEvents/TaskEventTypes";
import { connectToServer } from "./testing/connectToServer";
import { UserProfiles } from "./users/UserProfiles";

let server: Awaited<ReturnType<typeof connectToServer>>;

beforeAll(async () => {
  server = await connectToServer();
});
afterAll(() => server.end());
beforeEach(() => {
  server.requests.length = 0;
});

test("each collection stands under its id", () => {
  const ids = [
    "AttachmentTypes",
    "DataViewLists",
    "Downloads",
    "FormFilters",
    "FormGroups",
    "Forms",
    "FormsRemote",
    "FormsRemoteChildren",
    "Languages",
    "Lists",
    "Notifications",
    "Partners",
    "Roles",
    "Tags",
    "TaskEventTypes",
    "Templates",
    "UserProfiles",
  ];
  // What is left are the ids without a collection, so a failure names them.
  expect(ids.filter((id) => !collectionById(id))).toEqual([]);
});

test("each collection reads what the server holds for the user", async () => {
  for (const each of [AttachmentTypes, FormGroups, Partners, Roles, Tags, TaskEventTypes, UserProfiles]) {
    await each.load();
    // The id stands on both sides so that a failure tells which collection was empty.
    expect([each.id, each.records.length]).toEqual([each.id, expect.toSatisfy((count) => count > 0)]);
    // An empty list would pass this, which is why the count comes first.
    expect(each.records.every((record) => record.getId())).toBe(true);
  }
  expect(UserProfiles.records.map(({ description }) => description)).toContainEqual(
    expect.stringMatching(/^.+ <admin@vexo.example>$/),
  );
});

test("a new tag is written when it has a name, and each change and removal at once", async () => {
  await Tags.load();
  server.requests.length = 0;
  const tag = new Tag();
  Tags.add(tag);
  // Without a name the tag fails its check, so adding it sends nothing yet.
  expect(server.requests).toEqual([]);
  tag.set({ name: "Recheck", bgColor: "#000000" });
  // The id comes with the answer to the POST, and the later paths need it.
  await vi.waitFor(() => expect(tag.tagId).toBeTruthy());
  const { tagId } = tag;
  tag.set({ group: "State" });
  await vi.waitFor(() => expect(tag.isChanged).toBe(false));
  Tags.remove(tag);
  await vi.waitFor(() => expect(tag.isNew).toBe(true));
  expect(server.requests).toEqual(["POST tag/", `PUT tag/${tagId}`, `DELETE tag/${tagId}`]);
});

test("a role's filter is text here and in parts on the server, and a mistyped one isn't sent", async () => {
  // The AND within the quotes belongs to the value; the one outside joins the two conditions.
  const role = new Role({ name: "Safety", restrictor: 'order:"HEALTH AND SAFETY" AND lot>2' });
  Roles.add(role);
  await vi.waitFor(() => expect(role.roleId).toBeTruthy());
  // Asks the server directly, past the Roles collection, whose records hold the filter as text.
  const stored = async () => {
    const { json } = await server.client.get("account/role/");
    return json.find(({ roleId }: Role) => roleId === role.roleId).restrictor;
  };
  expect((await stored()).segments[0].data).toMatchObject([
    { k: "order", v: "HEALTH AND SAFETY" },
    { k: "lot", symbol: ">", v: 2 },
  ]);
  server.requests.length = 0;
  role.set({ restrictor: "size = 2" });
  expect([role.errors, server.requests]).toEqual([{ restrictor: "Invalid filter: size = 2" }, []]);
  // The filter goes out as null. Having none also passes the check, so the role can be written
  // again.
  role.set({ restrictor: undefined });
  await vi.waitFor(() => expect(role.isChanged).toBe(false));
  expect(await stored()).toBeUndefined();
});

test("documents come with the number of all that match; each can be read by itself, and put into groups", async () => {
  await FormsRemote.load({ params: { limit: 2, template: [] } });
  const [first] = FormsRemote.records;
  expect([FormsRemote.records.length, FormsRemote.total]).toEqual([2, expect.toSatisfy((all) => all > 2)]);
  const again = await FormIO.load(first.formId ?? "");
  expect(again).toMatchObject({ formId: first.formId, title: first.title, isNew: false });

  // FormGroups isn't loaded in this test: the group has to be there from the one that loads each
  // collection.
  const [group] = FormGroups.records;
  await FormGroupService.add(first.formId ?? "", group.formGroupId ?? "");
  expect((await FormIO.load(first.formId ?? "")).formGroupIds).toContain(group.formGroupId);
  await FormGroupService.remove(first.formId ?? "", group.formGroupId ?? "");
  expect((await FormIO.load(first.formId ?? "")).formGroupIds).not.toContain(group.formGroupId);
});

test("the tree of a document opens at its top, and where one has a thumbnail, all beside it make room", async () => {
  const leaf = { formId: "c", children: [] };
  const tree = {
    children: [
      {
        formId: "a",
        thumbnail: "a.jpg",
        hasTree: true,
        children: [leaf, { formId: "d", thumbnail: "d.jpg" }],
      },
      { formId: "b", children: [{ formId: "e", hasTree: true }] },
    ],
  };
  await server.client.order({ path: "form/a/tree", status: 200, body: tree });
  FormsRemoteChildren.changeUrl("a");
  await FormsRemoteChildren.load();
  // c makes room because d beside it has a thumbnail, and b because of a; e stands alone without
  // one. Only a and b, at the top, are expanded. With its empty children c is a leaf, as is d
  // without any, but e is none: hasTree tells of a tree though no children came along.
  expect(
    FormsRemoteChildren.nodes.map((node) => [
      node.formId,
      node.thumbnailVisible,
      FormsRemoteChildren.expanded.has(node.key),
      node.leaf,
    ]),
  ).toEqual([
    ["a", true, true, false],
    ["c", true, false, true],
    ["d", true, false, true],
    ["b", true, true, false],
    ["e", false, false, false],
  ]);
});
