/*
 * Tests the phone's file store on a map in memory that takes the place of the device's folder.
 * Saved files really land in the map, while copying and moving are only recorded. The tests check
 * the names that files get, the way they are taken over, and the errors and reports.
 */
import { afterEach, expect, test, vi } from "vitest";
import { handleErrorsWith } from "../../base/events/raise";
import { Info } from "../../core/settings/Info";
import type { DeviceFiles } from "../../platform/phoneShell";
import { MissingFileError } from "./FileStore";
import { PhoneFileStore } from "./PhoneFileStore";

const folder = new Map<string, Blob | string>();
const files: DeviceFiles = {
  write: async (name, content) => void folder.set(name, content),
  // The map gives undefined for an unknown name; the store asks for existence before it reads.
  read: async (name) => folder.get(name)!,
  exists: async (name) => folder.has(name),
  remove: async (name) => void folder.delete(name),
  addressOf: (name) => `file:///app/${name}`,
  copyFrom: vi.fn(),
  moveFrom: vi.fn(),
};
const store = new PhoneFileStore(files);

afterEach(() => {
  vi.restoreAllMocks();
  folder.clear();
});

// A name with a dot stays as it is. No name, or one with a path in it, is replaced by a new id.
test.each([
  ["photo", "image/jpeg", /^photo\.jpg$/],
  ["photo", "image/png", /^photo\.png$/],
  ["clip", "video/quicktime", /^clip\.mov$/],
  ["5f.jpg", "image/jpeg", /^5f\.jpg$/],
  [null, "video/mp4", /^\w+-\w+\.mp4$/],
  ["../../settings.xml", "image/png", /^\w+-\w+\.png$/],
])(
  "a file named %s of the type %s gets its extension and stays in the folder",
  async (name, type, expected) => {
    const storeId = await store.save(name, new Blob(["x"], { type }));
    expect(storeId).toMatch(expected);
    expect(await store.getURL(storeId)).toBe(`file:///app/${storeId}`);
  },
);

// Only on Android does the address matter: a file outside the application's own folders is copied,
// so that the album keeps it.
test.each([
  ["Android", "file:///storage/album/1.jpg", "copyFrom"],
  ["Android", "file:///data/com.brimvalteck.vexo/cache/1.jpg", "moveFrom"],
  ["iOS", "file:///storage/album/1.jpg", "moveFrom"],
] as const)("on %s, %s is taken by %s", async (os, address, how) => {
  vi.spyOn(Info as { os: string }, "os", "get").mockReturnValue(os);
  expect(await store.saveFromFile("a", address)).toBe("a.jpg");
  // Comparing the last call keeps the calls of earlier rows out of it.
  expect(files[how]).toHaveBeenLastCalledWith(address, "a.jpg");
});

test("a file that is gone is told apart from a store that fails", async () => {
  await expect(store.read("gone.jpg")).rejects.toThrow(MissingFileError);
});

test("a file of an unknown kind is reported and taken all the same", async () => {
  const report = vi.fn();
  handleErrorsWith(report);
  expect(await store.saveFromFile("a", "file:///x/1.heic")).toBe("a.heic");
  expect(report.mock.calls[0][0].msg).toBe("Unknown file extension in url: file:///x/1.heic");
});
