import { observable, runInAction } from "mobx";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { Field, FormOfFields } from "./Field";
import { FieldForm } from "./FieldForm";

class Tag extends record({ name: text("") }) {}
class Person extends record({ name: text(""), city: text("") }) {}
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

test("a form of fields shows what is wrong, and writes back only what the user has changed", async () => {
  const form = new FieldForm();
  const person = new Person({ name: "Ann", city: "Bern" });
  root.render(
    <FormOfFields value={form}>
      <Field type="textfield" label="Name" name="name" allowBlank={false} />
      <Field type="textfield" label="City" name="city" />
    </FormOfFields>,
  );
  await expect.element(page.getByLabelText("Name")).toBeVisible();
  expect(form.validate()).toBe(false);
  await expect.element(page.getByLabelText("Name")).toHaveFocus();

  form.loadRecord(person);
  person.set({ city: "Basel" });
  await page.getByLabelText("Name").fill("Bob");
  form.updateRecord();
  expect([person.name, person.city, form.validate()]).toEqual(["Bob", "Basel", true]);
  form.reset();
  await expect.element(page.getByLabelText("Name")).toHaveValue("Ann");
});
