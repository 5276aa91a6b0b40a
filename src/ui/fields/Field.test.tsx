import { observable, runInAction } from "mobx";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { Field } from "./Field";

class Tag extends record({ name: text("") }) {}
class Model {
  @observable accessor name = "Ann";
}

let root: Root;
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
});
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

test("a field shows and changes a record and a model", async () => {
  const tag = new Tag({ name: "red" });
  const model = new Model();
  root.render(
    <>
      <Field type="textfield" label="Tag" bind={[tag, "name"]} />
      <Field type="textfield" label="Name" bind={[model, "name"]} allowBlank={false} />
    </>,
  );
  await page.getByLabelText("Tag").fill("blue");
  await userEvent.keyboard("{Tab}");
  expect([tag.name, tag.isChanged]).toEqual(["blue", true]);

  runInAction(() => {
    model.name = "Bob";
  });
  await expect.element(page.getByLabelText("Name")).toHaveValue("Bob");
  await page.getByLabelText("Name").fill("");
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByText("Required")).toBeVisible();
  expect(model.name).toBe("");
});
