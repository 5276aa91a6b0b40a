/*
 * Stores a template and a list held for another account, adopts two documents that share the
 * template, and checks what the stores then show the present user.
 */
import { expect, test } from "vitest";
import { Form } from "../data/documents/Form";
import { Forms } from "../data/documents/Forms";
import { List } from "../data/lists/List";
import { Lists, listsStorage } from "../data/lists/Lists";
import { Template } from "../data/templates/Template";
import { Templates, templatesStorage } from "../data/templates/Templates";
import { adoptDocument, readDesigns } from "./adoptDocument";

test("a document comes to the next user with its template and lists, hidden and without what was changed in them", async () => {
  await Promise.all([Forms, Templates, Lists].map((store) => store.load()));
  const heldFor = "somebody else";
  const lists = [{ key: "a", type: "user" as const, listId: "L" }];
  const template = { heldFor, published: true, dirty: true, lastChange: "2026" };
  await templatesStorage.create(new Template({ ...template, templateId: "T", lists }));
  // No document names this one, so it must stay behind: `others` has to be empty below.
  await templatesStorage.create(new Template({ ...template, templateId: "other" }));
  await listsStorage.create(new List({ heldFor, listId: "L", name: "Places" }));

  const document = new Form({ id: "1", heldFor, templateId: "T" }).toStored();
  // Both documents name template T. The first brings copies of T and list L; the second finds T
  // among the records already and adds nothing, so one of each is expected.
  for (const id of ["1", "2"]) adoptDocument({ ...document, id }, await readDesigns());
  await Promise.all([Forms, Templates, Lists].map((store) => store.load()));
  expect(Forms.records.map(({ id }) => id)).toEqual(["1", "2"]);
  // As the stored template was dirty, its copy loses the time "2026" along with the mark.
  const [{ published, hidden, dirty, lastChange }, ...others] = Templates.records;
  expect([published, hidden, dirty, lastChange, others]).toEqual([false, true, false, undefined, []]);
  expect(Lists.records.map(({ name, hidden }) => [name, hidden])).toEqual([["Places", true]]);
});
