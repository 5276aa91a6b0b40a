/*
 * Takes newer functions away from a current browser, then signs in, makes a document and leaves it
 * to be worked on offline. Errors that the page throws on the way are collected and have to be
 * none at the end. The removal runs inside the browser, so its function can't refer to anything
 * else in the module.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("a browser that lacks the latest functions signs in and fills in a form", async () => {
  const device = await vexo.newDevice();
  // Runs before the page's own scripts on each load, so it has to be added before `signIn` opens
  // the page.
  await device.addInitScript(forgetLatestFunctions);
  const page = await signIn(device);
  const failures: string[] = [];
  page.on("pageerror", ({ message }) => failures.push(message));

  await newDocument(page, "Supplier Audit", "First Audit");
  await page.getByRole("button", { name: "Exit" }).click();
  await page.getByText('"Supplier"').waitFor(); // it is missing
  await page.getByRole("button", { name: "Exit" }).click();
  await page.getByRole("button", { name: "Work Offline" }).click();
  await page.getByRole("grid", { name: "In Progress" }).getByText("Supplier Audit").waitFor();
  // Compares the messages and not their number, so a failing test names the function that was
  // missed.
  expect(failures).toEqual([]);
});

/** Leaves of the browser what the oldest ones that are accepted have: Chrome 92, Firefox 90 and Safari 15.4. */
function forgetLatestFunctions(): void {
  const latest: [object, string[]][] = [
    [Array.prototype, ["findLast", "findLastIndex", "toReversed", "toSorted", "toSpliced", "with"]],
    [Array, ["fromAsync"]],
    [Object, ["hasOwn", "groupBy"]],
    [Map, ["groupBy"]],
    [Promise, ["withResolvers", "try"]],
    [Set.prototype, ["union", "difference", "intersection", "isSubsetOf", "isSupersetOf", "isDisjointFrom"]],
    [Object.getPrototypeOf(Object.getPrototypeOf([].values())), ["map", "filter", "some", "toArray"]],
    [AbortSignal, ["any", "timeout"]],
    [AbortSignal.prototype, ["throwIfAborted"]],
    [URL, ["canParse", "parse"]],
    [Crypto.prototype, ["randomUUID"]],
    [Document.prototype, ["adoptedStyleSheets"]],
    [HTMLElement.prototype, ["inert"]],
    [window, ["structuredClone", "requestIdleCallback", "scheduler", "onscrollend"]],
  ];
  // `Reflect.deleteProperty` returns false where a property can't be removed and true where there
  // is none, so a browser that lacks one of the names doesn't stop the loop. It removes own
  // properties only, which is why each name stands with the object that holds it; the iterator
  // functions sit two prototypes above an array's iterator.
  for (const [owner, names] of latest) for (const name of names) Reflect.deleteProperty(owner, name);
}
