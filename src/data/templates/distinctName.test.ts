/*
 * Checks that tags sharing a name are told apart by the partner whose templates they belong to.
 */
import { afterEach, expect, test } from "vitest";
import { Tag } from "../tags/Tag";
import { Tags } from "../tags/Tags";
import { distinctTagName } from "./distinctName";
import { Template } from "./Template";
import { Templates } from "./Templates";

afterEach(() => [Tags, Templates].map((collection) => collection.reset()));

test("tags of the same name say from which partner they come", () => {
  const from = (shortName: string) => ({ shortName, name: "", codeName: "" });
  Templates.add(
    new Template({ templateId: "a", syncFrom: from("Fjellheim") }),
    new Template({ templateId: "b", syncFrom: from("Nordkapp") }),
  );
  // The first id finds no template, so the partner has to come from the second. Without
  // `templateId` the tag has no origin and keeps its bare name, although its template is a
  // partner's.
  const tag = (name: string, templateId?: string) =>
    new Tag({ name, templateIds: ["withdrawn", templateId ?? "a"], syncInjectOriginId: templateId });
  Tags.add(tag("Urgent"), tag("Urgent", "a"), tag("Urgent", "b"), tag("Hold", "b"));
  const names = Tags.records.map((each) => distinctTagName(each));
  expect(names).toEqual(["Urgent", "Urgent (Fjellheim)", "Urgent (Nordkapp)", "Hold"]);
});
