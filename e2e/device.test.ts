import { afterAll, beforeAll, test } from "vitest";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("after the sign-in the device has the company's templates, also without a connection", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  const template = page.getByText("Final Inspection").first();
  await template.waitFor();
  await page.evaluate(() => navigator.serviceWorker.ready);
  await vexo.stopServer();
  await page.reload();
  await template.waitFor();
});
