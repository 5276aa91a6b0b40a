/*
 * Checks that HubClient forgets a connection whose making failed, so that a later call makes a new
 * one.
 */
import { expect, test, vi } from "vitest";
import { HubClient } from "./HubClient";

/**
 * Hoisted because the mock's factory, itself moved above the imports, reads it.
 */
const making = vi.hoisted(() => ({ fails: true }));
vi.mock("../../platform/hub/HubConnection", () => ({
  HubConnection: class {
    constructor() {
      if (making.fails) throw new Error("Not loaded");
    }
    start() {}
    invoke = (method: string) => `${method} is done`;
  },
}));

test("a connection that could not be made is made at the next need", async () => {
  const client = new HubClient({ url: "" });
  await expect(client.invoke("Join")).rejects.toThrow("Not loaded");
  making.fails = false;
  expect(await client.invoke("Join")).toBe("Join is done");
});
