import { onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Roles } from "../data/roles/Roles";
import { Tags } from "../data/tags/Tags";
import { UserProfiles } from "../data/users/UserProfiles";

type Row = Record<string, unknown>;

/**
 * Stands in for the server's lists, by their paths: it answers, creates, changes and deletes. Returns the writes as
 * "PUT tag/1 {…}". Paths in `failing` answer with an error.
 */
export function serveLists(lists: Record<string, Row[]>, failing: string[] = []): string[] {
  const writes: string[] = [];
  vi.stubGlobal("fetch", async (address: string, { method = "GET", body = "" }: RequestInit) => {
    const url = new URL(address);
    url.searchParams.delete("_dc");
    const { pathname, search } = url;
    const path = pathname.replace(/^\/(api\/)?/, "");
    if (method !== "GET") writes.push(`${method} ${path}${search} ${body ?? ""}`.trim());
    if (failing.includes(`${method} ${path}`)) return new Response("", { status: 503 });
    if (method === "GET") return Response.json(lists[path + search] ?? lists[path] ?? []);
    const id = method === "POST" ? "new" : path.split("/").at(-1);
    const ids = { formGroupId: id, tagId: id, roleId: id, userId: id, taskId: id, embeddedBiAccessId: id };
    return Response.json({ ...JSON.parse(String(body || "{}")), ...ids });
  });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    for (const collection of [Tags, Roles, UserProfiles]) collection.reset();
  });
  return writes;
}

/** A cell of the topmost grid, by the number of its row and the field of its column. */
export function cell(row: number, column: string) {
  const grid = [...document.querySelectorAll(".vexo-grid")].at(-1);
  const found = grid?.querySelector(`[data-index="${row - 1}"] [data-column="${column}"]`);
  if (!found) throw new Error(`Row ${row} shows no "${column}".`);
  // Without a mark the browser would look for the cell's text, which goes when its editor opens.
  const mark = `${row} ${column}`;
  for (const marked of document.querySelectorAll(`[data-testid="${mark}"]`))
    marked.removeAttribute("data-testid");
  found.setAttribute("data-testid", mark);
  return page.elementLocator(found);
}

export async function typeInto(row: number, column: string, text: string): Promise<void> {
  await (await vi.waitFor(() => cell(row, column))).click();
  await userEvent.keyboard(`${text}{Enter}`);
}
