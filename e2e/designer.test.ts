/*
 * Takes a template from an empty canvas to a published form and checks it wherever it is kept: in
 * the designer after a reload, in the JSON that the server returns, and in a form on a second
 * device. The formula, the style, the default value, the translation and the title refer to the
 * fields dropped first, so the order of the steps matters. Another test lets two users open the
 * same template in turn. Both tests share one server.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { chooseForTemplate, drag, newTemplate, openEditor, pick, property, tool } from "./designerSteps.ts";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { administrate, answerTo, cell, close, typeInto } from "./steps.ts";

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

const screen = { width: 1700, height: 1000 };

test("a template is designed, survives a reload, and is filled in in German", {
  timeout: 180_000,
}, async () => {
  const page = await signIn(await vexo.newDevice(screen));
  const canvas = page.locator(".form-body");
  const tree = page.getByRole("treegrid", { name: "Components" });
  // Looked up anew at each use, so it means whichever window is last in the page at that moment.
  const dialog = page.getByRole("dialog").last();
  await newTemplate(page, "Parcel Check");

  // Components come from the toolbox, by way of the canvas or the tree.
  await pick(page, "Layout Type", "Coordinates");
  const parts = [
    ["Number", "Weight"],
    ["Number", "Doubled"],
    ["List", "Origin"],
  ];
  for (const [at, [type, label]] of parts.entries()) {
    // The drops are 60 pixels apart, at 56, 116 and 176 from the top, so that no field lands on
    // the one before. The label is typed before the next drop, while the properties are still
    // those of the new field.
    await drag(page, tool(page, type), canvas, { x: 56, y: 56 + 60 * at });
    await typeInto(page, property(page, "Label"), label);
  }
  await property(page, "List").click();
  await dialog.getByText("Countries (ISO 3166)").click();
  await drag(page, tool(page, "Plain Box"), tree, { x: 100, y: 600 });
  await typeInto(page, property(page, "Width"), "300");

  await canvas.getByText("Origin").click();
  await page.getByRole("heading", { name: 'Properties of "List"' }).waitFor();
  await drag(page, canvas.getByText("Origin"), canvas.getByText("Origin"), { x: 151, y: 12 });
  const box = canvas.locator(".design-box .design-box");
  // Held 3 pixels inside the right edge of a box 300 wide and pulled by 100 to the right and 80
  // down, which makes it 400 wide and 120 high.
  await drag(page, box, box, { x: 397, y: 117 }, { x: 297, y: 37 });
  const places = async () => [await canvas.getByLabel("Origin").boundingBox(), await box.boundingBox()];
  await expect.poll(() => box.boundingBox()).toMatchObject({ width: 400, height: 120 });

  await page.getByRole("button", { name: "Toggle advanced data columns." }).click();
  // Formulas call the fields by these names, while the stored template has their keys: {Doubled}
  // is saved as {b}.
  for (const [, label] of parts)
    await typeInto(page, cell(tree.getByRole("row", { name: label }), "keyName"), label);
  await cell(tree.getByRole("row", { name: "Origin" }), "indexed").click();
  await expectAccessible(page);

  await openEditor(page, "Calculations", "Add Formula");
  await typeInto(page, cell(dialog, "display"), "{Doubled}");
  // Misspelled on purpose: the editor has to mark this name, and nothing else, before it is put
  // right.
  await typeInto(page, cell(dialog, "formula"), "{Wieght} * 2");
  await expect.poll(() => dialog.locator(".formula-wrong").allTextContents()).toEqual(["{Wieght}"]);
  await typeInto(page, cell(dialog, "formula"), "{Weight} * 2");
  await expectAccessible(page);
  await close(page);

  await openEditor(page, "Conditional Styles", "Add Rule");
  await typeInto(page, cell(dialog, "rule"), "{Weight} > 10");
  await cell(dialog, "fields").click();
  await page.getByRole("option", { name: "Doubled (b)" }).click();
  await cell(dialog, "style").click();
  await typeInto(page, cell(page.getByRole("row", { name: "Text Color" }), "value"), "#ff0000");
  // Two windows are open here, the one with the style's properties and the one with the rules.
  await close(page);
  await close(page);

  await openEditor(page, "Default Data", "Add Set");
  await dialog.getByPlaceholder("Select New Item").click();
  await page.getByRole("option", { name: "Weight (a)" }).click();
  await page.keyboard.press("Escape");
  await typeInto(page, cell(dialog, "v"), "12", "Tab");
  await close(page);

  await openEditor(page, "Translations", "Select Translations");
  await page.getByRole("menuitemcheckbox", { name: "German" }).click();
  await page.keyboard.press("Escape");
  await typeInto(page, cell(dialog.getByRole("row", { name: "Weight" }), "tr-de"), "Gewicht");
  await close(page);

  await openEditor(page, "Title and Thumbnail");
  await drag(page, dialog.getByText("Doubled (b)"), dialog.getByLabel("Default Title"));
  await expect.poll(() => dialog.getByLabel("Default Title").inputValue()).toBe("{Doubled}");
  await close(page);

  // The upload comes later, so the reload has to bring back a design that is still being worked
  // on.
  const before = await places();
  await page.reload();
  await page.getByRole("tab", { name: "Templates" }).click();
  await chooseForTemplate(page, "Parcel Check", "Edit");
  await expect.poll(places).toEqual(before);
  await page.getByRole("button", { name: "Exit" }).click();

  // The wait is set up before the click, or a quick answer would be missed. The pattern wants the
  // address to end in "template", which leaves out requests such as "template/status/".
  const uploaded = page.waitForResponse((response) => /\/template\/?$/.test(response.url()));
  await page.getByRole("button", { name: "Upload" }).click();
  await uploaded;
  const ask = async (path: string) => (await page.request.get(`/api/template/${path}`)).json();
  const known: { templateId: string; lastChange: string }[] = await ask("status/");
  // Newest first, which makes the first entry the template just uploaded. The times are compared
  // as text, so this relies on a format that sorts by time.
  const [latest] = known.toSorted((one, other) => other.lastChange.localeCompare(one.lastChange));
  const stored = await ask(latest.templateId);
  // The names typed in the designer have become keys, and the "12" typed as a default is stored as
  // a number.
  expect(stored).toMatchObject({
    titleTpl: "{b}",
    calculations: [{ display: "{b}", formula: "{a} * 2" }],
    defaultData: [{ data: [{ k: "a", v: 12 }] }],
  });
  expect(stored.keyMap[2]).toMatchObject({
    name: "Origin",
    indexed: true,
    listReference: { listId: "countries" },
  });
  await chooseForTemplate(page, "Parcel Check", "Publish For New");
  await page.getByText("Template published.").waitFor();

  const inGerman = await vexo.newDevice();
  // Changes the language in the answer to the sign-in only, so the account on the server stays as
  // it is. It has to be in place before the sign-in.
  await inGerman.route("**/account/login*/**", async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, json: { ...(await response.json()), locale: "de" } });
  });
  const reader = await signIn(inGerman);
  await newDocument(reader, "Parcel Check");
  const doubled = reader.getByLabel("Doubled");
  // The default 12 fills the first field under its German label. "Doubled" was given no
  // translation and keeps its own; it shows 12 * 2 = 24, in red because 12 > 10.
  await expect.poll(() => reader.getByLabel("Gewicht").inputValue()).toBe("12");
  await expect.poll(() => doubled.inputValue()).toBe("24");
  await expect.poll(() => doubled.evaluate((input) => getComputedStyle(input).color)).toBe("rgb(255, 0, 0)");

  await reader.getByLabel("Origin").fill("Uruguay");
  await reader.getByRole("option", { name: "Uruguay" }).click();
  await reader.getByRole("button", { name: "Submit" }).click();
  await reader.getByRole("button", { name: "Yes" }).click();
  const answered = reader.waitForResponse((response) => response.url().includes("search=Uruguay"));
  await reader.getByLabel("Search documents").fill("Uruguay");
  await reader.keyboard.press("Enter");
  // The title is made from {b}, so the document is listed as "24", though it was searched by its
  // origin.
  expect((await answerTo(reader, await answered)).forms).toContainEqual(
    expect.objectContaining({ title: "24" }),
  );
});

test("a template that was only looked at is free for a colleague at once", async () => {
  // The first user's page stays open while the second one signs in, so it is leaving the designer
  // that has to free the template.
  for (const user of ["admin@vexo.example", "designer@vexo.example"]) {
    const page = await signIn(await vexo.newDevice(screen), user);
    await administrate(page, "Manage Templates");
    await chooseForTemplate(page, "Final Inspection", "Edit");
    await page.getByRole("button", { name: "Next Page" }).click();
    for (const editor of [
      "Title and Thumbnail",
      "Calculations",
      "Conditional Styles",
      "Default Data",
      "Translations",
    ]) {
      await openEditor(page, editor);
      await close(page);
    }
    // No question about changes is answered here: opening and closing the editors must not count
    // as a change.
    await page.getByRole("button", { name: "Exit" }).click();
    await page.getByText("Template unlocked.").waitFor();
  }
});
