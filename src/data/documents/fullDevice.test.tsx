import { afterEach, expect, test, vi } from "vitest";
import { UI } from "../../ui/UI";
import "../files/FileService";
import { Form } from "./Form";
import { Forms } from "./Forms";

afterEach(() => localStorage.clear());

test("on a full device the user is told, goes on typing, and all is stored once there is room", async () => {
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  vi.spyOn(console, "error").mockImplementation(() => {});
  await Forms.load();
  const form = new Form({ title: "Audit" });
  Forms.add(form);
  const sent = new Form({ data: [{ k: "a", v: "x".repeat(5_200_000) }] });
  Forms.add(sent);
  form.setValue("remark", "y".repeat(100_000));
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith("File Storage Error", expect.anything()));
  expect(form.getValue("remark")).toHaveLength(100_000);

  const stored = () => localStorage.getItem(`Forms-${form.id}`) ?? "";
  const mayLeave = () => dispatchEvent(new Event("beforeunload", { cancelable: true }));
  expect([stored().includes("yyy"), mayLeave()]).toEqual([false, false]);
  await Forms.erase(sent);
  expect([stored().includes("yyy"), mayLeave()]).toEqual([true, true]);
});
