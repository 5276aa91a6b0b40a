/*
 * Draws a one-row grid with the filter column and checks the text of its cell and which words
 * stand in bold.
 */
import { expect, test } from "vitest";
import { Role } from "../data/roles/Role";
import { GridModel } from "../ui/grid/GridModel";
import { Grid } from "../ui/grid/view/Grid";
import { draw } from "../ui/testing/draw";
import { restrictorColumn } from "./restrictorColumn";

// Keywords count as whole words only: "ANDROID" and "$tags" stay plain. The first filter's line
// break is folded into a space, then set again after "OR".
test.each([
  ['a<1 AND b:"<i>" OR\n$tag:3', 'a<1 AND b:"<i>" OR\n$tag:3', ["AND", "OR", "$tag"]],
  ["ANDROID:1 OR $tags:x", "ANDROID:1 OR\n$tags:x", ["OR"]],
])("the filter %j sets its keywords off", async (restrictor, text, keywords) => {
  const columns = [restrictorColumn<Role>({ dataIndex: "restrictor" })];
  draw(
    <Grid
      grid={new GridModel({ source: { records: [new Role({ restrictor })] }, columns, drawsAll: true })}
    />,
  );
  await expect.poll(() => document.querySelector(".grid-cell")?.textContent).toBe(text);
  expect([...document.querySelectorAll(".grid-cell b")].map((word) => word.textContent)).toEqual(keywords);
});
