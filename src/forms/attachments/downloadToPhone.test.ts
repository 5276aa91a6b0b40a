/*
 * Tests saving an attachment on a phone, with a made-up shell whose storage is a set of file
 * names. The request for the content is mocked as well, so that each step can be made to fail by
 * itself, and the user's messages are checked.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Request } from "../../core/requests/Request";
import type { SharedFolder } from "../../platform/sharedStorage";
import { UI } from "../../ui/UI";
import { downloadToPhone } from "./downloadToPhone";

const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();
const alert = vi.spyOn(UI, "alert").mockResolvedValue();
const get = vi.spyOn(Request, "raw").mockResolvedValue({
  status: 200,
  statusText: "",
  responseText: "",
  responseBytes: new Uint8Array(3),
  contentType: "a/b",
  headers: new Headers(),
});

afterEach(() => {
  // Without this the last test would find a phone where its first call needs none.
  globalThis.vexoPhoneShell = undefined;
  vi.clearAllMocks();
});

/** A phone whose folder "Download" holds these files. */
function phoneWith(files: Set<string>, write = async () => {}): void {
  const folder: SharedFolder = {
    // The folder returns itself, so the root and "Download" are the same here.
    ensureFolder: async () => folder,
    has: async (name) => files.has(name),
    create: async (name) => {
      files.add(name);
      return { write };
    },
  };
  const open = async () => ({ documents: "file:///documents/", folderAt: async () => folder });
  globalThis.vexoPhoneShell = { sharedStorage: { open } } as never;
}

test.each([
  ["plan.pdf", "plan.pdf"],
  ["../../data/plan.pdf", "....dataplan.pdf"],
  ["taken.pdf", "taken (2).pdf"],
  ["taken", "taken (1)"],
])("%s is written as %s", async (name, written) => {
  // "taken.pdf" goes on to (2), as (1) exists too; "taken" has no extension and gets (1) at its
  // end.
  const files = new Set(["taken.pdf", "taken (1).pdf", "taken"]);
  phoneWith(files);
  await downloadToPhone("https://files.example/1", name, false);
  // A set keeps the order of insertion, so the last name is the one just created.
  expect([...files].at(-1)).toBe(written);
  expect(ghostMsg).toHaveBeenCalledWith(`Downloaded "${name}".`);
  expect(get.mock.calls[0][0]).toMatchObject({ withCredentials: false, binary: true });
});

test("the user is told which step failed", async () => {
  await downloadToPhone("https://files.example/1", "a.pdf", false);
  phoneWith(new Set(), () => Promise.reject(new Error("full")));
  await downloadToPhone("https://files.example/1", "<a>.pdf", false);
  // Writing would still fail on this phone, but the content is fetched before a file is created,
  // so the message is about the download.
  get.mockRejectedValueOnce(new Error("gone"));
  await downloadToPhone("https://files.example/1", "a.pdf", false);
  expect(alert.mock.calls.map(([, message]) => message)).toEqual([
    "Failed to access filesystem.",
    'Failed to save "&lt;a&gt;.pdf".',
    'Failed to download "a.pdf".',
  ]);
});
