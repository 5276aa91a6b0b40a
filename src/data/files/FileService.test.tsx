/*
 * Runs the file service through its public methods and checks how files are kept, shown, reduced
 * and deleted. Documents and templates are loaded before each test, because the service deletes
 * nothing until both are known. The service keeps the store that it opened at the first use, so
 * the tests share one store and mostly save under new names. The tests of deletion follow one
 * rule: a stored file stays as long as a record, a running keepFiles or a row in storage names it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handleErrorsWith } from "../../base/events/raise";
import { IndexedDB } from "../../base/records/database/IndexedDB";
import { Info } from "../../core/settings/Info";
import { UI } from "../../ui/UI";
import { Form } from "../documents/Form";
import { Forms } from "../documents/Forms";
import { Template } from "../templates/Template";
import { Templates } from "../templates/Templates";
import { FileService } from "./FileService";
import { keepFiles } from "./keptFiles";

const templates = IndexedDB.get("Templates");
const report = vi.fn();
/**
 * These bytes are enough to be stored and compared, but they are no picture in spite of the type.
 * The test of reduction relies on that for its failure.
 */
const photo = new Blob([new Uint8Array([1, 2, 3])], { type: "image/jpeg" });
/**
 * Fetching the address, as a page would, also shows when it no longer holds: the fetch then
 * rejects.
 */
const bytesAt = async (address: string) => [...new Uint8Array(await (await fetch(address)).arrayBuffer())];

beforeEach(async () => {
  handleErrorsWith(report);
  await Promise.all([Forms.load(), Templates.load()]);
});

afterEach(() => {
  vi.restoreAllMocks();
  // Tests read the first reported call by its index, so calls of an earlier test must be gone.
  report.mockClear();
  Forms.reset();
  Templates.reset();
});

test("a kept file is shown until its component ends, and read with its type", async () => {
  const end = new AbortController();
  const storeId = await FileService.save("photo", photo);
  const address = await FileService.getURL(storeId, end.signal);
  expect([storeId, await bytesAt(address), (await FileService.read(storeId)).type]).toEqual([
    "photo",
    [1, 2, 3],
    "image/jpeg",
  ]);
  // The file itself stays stored. Aborting ends the address already given, and a later request
  // with the same signal rejects as well.
  end.abort();
  await expect(fetch(address)).rejects.toThrow();
  await expect(FileService.getURL(storeId, end.signal)).rejects.toThrow();
});

test("a missing file is no failure of the device", async () => {
  // A missing file must pass by both the alert and the report; only the caller gets the error.
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  await expect(FileService.getURL("none")).rejects.toThrow('There is no file "none" on this device.');
  expect([await FileService.exists("none"), alert.mock.calls, report.mock.calls]).toEqual([false, [], []]);
});

test.each([
  ["on iOS", () => void vi.spyOn(Info as { os: string }, "os", "get").mockReturnValue("iOS")],
  [
    "where the database takes no blobs",
    () => {
      // Taken before the spy is in place: the replacement calls it for everything but blobs, and
      // would call itself without end if it looked it up later.
      const put = IDBObjectStore.prototype.put;
      vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (
        this: IDBObjectStore,
        value,
        key,
      ) {
        if (value instanceof Blob) throw new DOMException("No blobs", "DataCloneError");
        return put.call(this, value, key);
      });
    },
  ],
])("%s a file is kept as a data URL", async (_, prepare) => {
  prepare();
  const storeId = await FileService.save(null, photo);
  // The bytes 1, 2, 3 are "AQID" in base64. The address is the data URL itself, and reading turns
  // it back into a typed blob.
  expect(await FileService.getURL(storeId)).toBe("data:image/jpeg;base64,AQID");
  expect((await FileService.read(storeId)).type).toBe("image/jpeg");
});

test("a full device is told once, however many files it refuses", async () => {
  // This alert is never closed, so the service still counts it as shown when the second save
  // fails. That state also lasts for the tests after this one, which therefore can't expect an
  // alert.
  const alert = vi.spyOn(UI, "alert").mockReturnValue(new Promise(() => {}));
  vi.spyOn(IndexedDB.prototype, "setItem").mockRejectedValue(
    new Error("Can't save item", { cause: new DOMException("Full", "QuotaExceededError") }),
  );
  await expect(FileService.save(null, photo)).rejects.toThrow();
  await expect(FileService.save(null, photo)).rejects.toThrow();
  expect(alert).toHaveBeenCalledExactlyOnceWith(
    "File Storage Error",
    expect.stringContaining("storage is not full"),
  );
  // The report describes the cause, not the error around it: its code, name, message and text,
  // joined by commas.
  expect(report.mock.calls[0][0].msg).toBe(
    "IndexedDB Error: 22, QuotaExceededError, Full, QuotaExceededError: Full",
  );
});

test("a picture is reduced before it is kept, one that fits is kept as it is", async () => {
  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext("2d")?.fillRect(0, 0, 40, 20);
  const picture = await canvas.convertToBlob({ type: "image/png" });
  const sizeOf = async (storeId: string) => {
    const { width, height } = await createImageBitmap(await FileService.read(storeId));
    return [width, height];
  };
  // The width allows a factor of 10/40, the height 10/20. The smaller one holds for both sides,
  // which gives 10 by 5.
  const small = await FileService.resizeImageAndSave(picture, 10, 10, "jpeg");
  expect([await sizeOf(small), (await FileService.read(small)).type]).toEqual([[10, 5], "image/jpeg"]);
  // A picture within the limits isn't converted either: it stays a PNG of the same size though
  // "jpeg" is asked for.
  const same = await FileService.read(await FileService.resizeImageAndSave(picture, 40, 40, "jpeg"));
  expect([same.type, same.size]).toEqual(["image/png", picture.size]);
  await expect(FileService.resizeImageAndSave(photo, 10, 10)).rejects.toThrow("This is no picture.");
});

test("a stored file goes with the last reference that names it", async () => {
  const storeId = await FileService.save(null, photo);
  // Makes a new object at each call. The service tells dropped references from held ones by
  // identity, so one shared object would count as dropped everywhere.
  const reference = () => ({ key: "photo", storeId });
  const document = new Form({ files: [reference()] });
  const template = new Template({ files: [reference()] });
  Forms.add(document);
  Templates.add(template);

  // The document's own reference is dropped, but the template's equal one still names the file.
  await FileService.remove(document.files);
  expect(await FileService.exists(storeId)).toBe(true);
  Templates.remove(template);
  // Now no template names the file, and only the running keepFiles protects it.
  await keepFiles([reference()], () => FileService.remove(document.files));
  expect(await FileService.exists(storeId)).toBe(true);

  document.removeRecords("photo", true);
  // Nothing here can be awaited for the deletion, so the check is repeated until the file is gone.
  await vi.waitFor(async () => expect(await FileService.exists(storeId)).toBe(false));
});

test.each<[string, (row?: string) => unknown]>([
  [
    "document",
    (row) => (row ? localStorage.setItem("Forms-other", row) : localStorage.removeItem("Forms-other")),
  ],
  ["template", (row) => (row ? templates.setItem("other", row) : templates.removeItem("other"))],
])("a file stays while a %s names it that waits for another account", async (_, write) => {
  const storeId = await FileService.save(null, photo);
  const files = [{ key: "photo", storeId }];
  // Written straight to storage, past the collections: they don't know the id "other", so the
  // service has to find the name in the stored row.
  await write(JSON.stringify({ id: "other", heldFor: "somebody else", files }));
  await FileService.remove(files);
  expect(await FileService.exists(storeId)).toBe(true);
  await write();
  await FileService.remove(files);
  expect(await FileService.exists(storeId)).toBe(false);
});

test("nothing is deleted before all documents and templates are known", async () => {
  const storeId = await FileService.save(null, photo);
  // Loaded documents alone are not enough, as a template not yet known could name the file.
  Templates.reset();
  await FileService.remove([{ key: "photo", storeId }]);
  expect(await FileService.exists(storeId)).toBe(true);
});

test("a component has one reference for each of its files", () => {
  const files = [{ key: "a" }];
  // A reference without a property counts as the one for "src".
  expect(FileService.getRef(files, "a", "src")).toBe(files[0]);
  expect(FileService.getRef(files, "a", "thumbSrc")).toBeUndefined();
  expect(files).toHaveLength(1);
  // Only with the last argument is a reference added to the list; the lookup before left it at one
  // entry.
  expect(FileService.getRef(files, "a", "thumbSrc", true)).toBe(files[1]);
  expect(files[1]).toEqual({ key: "a", property: "thumbSrc" });
});
