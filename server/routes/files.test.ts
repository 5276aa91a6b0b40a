/*
 * Uploads files to a running server and checks what comes back: type and bytes, who may fetch
 * them, how pictures are scaled, and how a failure is answered. Most tests send bytes, take the
 * returned id, and read the file by that id or by the picture address of a document that holds it.
 * They share one server, and two of them change something for all: one moves the clock, the other
 * renames the folder of files. Both must undo this before the next test runs.
 */
import { once } from "node:events";
import { rename } from "node:fs/promises";
import { request } from "node:http";
import { join } from "node:path";
import { crc32 } from "node:zlib";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { clock, ManualClock, setClock } from "../../src/base/dates/clock.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

const page = new TextEncoder().encode("<script>alert(1)</script>");

test("a file keeps its type and its bytes, and only those who may see it get it", async () => {
  const { inspector, partner } = examples;
  // The bytes are markup, but the declared type decides: the file gets the ending `.jpg` and is
  // served as a JPEG.
  const { json: fileId } = await inspector.send("POST", "file/", page, { "content-type": "image/jpeg" });
  expect(fileId).toMatch(/^[0-9a-f]{24}\.jpg$/);
  const file = await inspector.get(`file/${fileId}/?_dc=1`);
  expect(file.text).toBe("<script>alert(1)</script>");
  expect(file.headers.get("content-type")).toBe("image/jpeg");
  expect((await partner.get(`file/${fileId}/`)).status).toBe(404);
  expect((await inspector.send("POST", "file/", new Uint8Array(), {})).status).toBe(422);
});

test("a text that begins like packed data comes back as it was", async () => {
  const { admin } = examples;
  // `80` is 0x38 0x30 in bytes, which passes for a zlib header: the low half of the first byte is
  // 8, and 0x3830 is 14384, or 31 × 464. Whoever tells packed files by these two bytes alone would
  // try to unpack this text.
  const text = "80 pieces checked\n".repeat(200);
  const bytes = new TextEncoder().encode(text);
  const { json: fileId } = await admin.send("POST", "file/", bytes, { "content-type": "text/plain" });
  expect((await admin.get(`file/${fileId}/`)).text).toBe(text);
});

test("whatever is uploaded runs no scripts in Vexo's name, and is none of the page's", async () => {
  const { admin } = examples;
  // The capitals in the type are deliberate: the rule against scripts has to hold in any spelling.
  const script = (await admin.send("POST", "file/", page, { "content-type": "text/JavaScript" })).json;
  expect((await admin.get(`file/${script}/`)).headers.get("content-type")).toMatch("text/plain");
  const { json: fileId } = await admin.send("POST", "file/", page, { "content-type": "text/html" });
  const policy = (await admin.get(`file/${fileId}/`)).headers.get("content-security-policy");
  expect(policy).toContain("sandbox");
  expect(policy).toContain("default-src 'none'");
});

test("a document's pictures have addresses that need no session, cannot be changed and run out for others", async () => {
  const [form] = (await examples.admin.get("form/?search=open seam")).json.forms;
  const { files } = (await examples.admin.get(`form/${form.formId}`)).json;
  const [{ url }, other] = files;
  expect(url).toContain("imageresizer");
  expect((await examples.admin.open(`${url}&maxwidth=380&maxheight=285`)).status).toBe(200);
  // An address is good for its own picture alone; putting in another file's id voids it.
  expect((await examples.admin.open(url.replace(files[0].fileId, other.fileId))).status).toBe(404);
  // Three hours later the address by itself has run out. It then fails without a session and for
  // the partner, while the admin still gets the picture.
  setClock(new ManualClock(clock.now() + 3 * 3600 * 1000));
  const { admin, partner } = examples;
  const answers = [{}, partner.identity, admin.identity].map((identity) => admin.open(url, identity));
  expect((await Promise.all(answers)).map(({ status }) => status)).toEqual([404, 404, 200]);
  setClock();
});

// The source measures 400 by 200. A height of 20.5 is rounded to 21 first and the width follows
// from that, 2 × 21 = 42, not 41. Without `crop` the proportions are kept, and a width of 9000
// doesn't enlarge the picture.
test.each([
  ["&maxwidth=100&maxheight=100", 100, 50],
  ["&maxheight=20.5", 42, 21],
  ["&w=60&h=60&quality=65&crop", 60, 60],
  ["&crop&h=30&w=40", 40, 30],
  ["&w=9000", 400, 200],
])("a picture with %s comes as %i by %i, and as transparent as it was", async (limits, width, height) => {
  const { admin } = examples;
  // Red with an alpha of 0, so wholly transparent. A format without transparency would come back
  // opaque and fail the last check.
  const create = { width: 400, height: 200, channels: 4, background: "#ff000000" } as const;
  const png = new Uint8Array(await sharp({ create }).png().toBuffer());
  const { json: fileId } = await admin.send("POST", "file/", png, { "content-type": "image/png" });
  const [{ templateId }] = (await admin.get("template/status/")).json;
  const [{ url }] = (await admin.post("form/", { templateId, files: [{ key: "photo", fileId }] })).json.files;
  const picture = sharp(await (await admin.open(url + limits)).arrayBuffer());
  expect(await picture.metadata()).toMatchObject({ width, height });
  expect((await picture.stats()).isOpaque).toBe(false);
});

test("a small file that would unfold to a gigabyte is not drawn", async () => {
  const { admin } = examples;
  const create = { width: 8, height: 8, channels: 3, background: "red" } as const;
  // An interlaced PNG can't be drawn row by row, so a decoder needs room for the whole picture:
  // 16,000 × 16,000 pixels at four bytes each are 1,024,000,000 bytes.
  const png = await sharp({ create }).png({ progressive: true }).toBuffer();
  png.writeUInt32BE(16_000, 16); // its width and height
  png.writeUInt32BE(16_000, 20);
  // The checksum covers the chunk's type and content, bytes 12 to 28. Left as it was, the file
  // would count as damaged and not be refused for its size.
  png.writeUInt32BE(crc32(png.subarray(12, 29)), 29);
  const { json: fileId } = await admin.send("POST", "file/", new Uint8Array(png), {
    "content-type": "image/png",
  });
  const [{ templateId }] = (await admin.get("template/status/")).json;
  const [{ url }] = (await admin.post("form/", { templateId, files: [{ key: "photo", fileId }] })).json.files;
  expect((await admin.open(`${url}&w=100`)).status).toBe(413);
  // Without a size nothing has to be drawn, and the file is sent as it is.
  expect((await admin.open(url)).status).toBe(200);
});

test.each([
  ["file", "video/mp4", ""],
  [
    "form/:formId/attach",
    "multipart/form-data; boundary=x",
    '--x\r\nContent-Disposition: form-data; name="a"; filename="a"\r\n\r\n',
  ],
])(
  "a browser learns that %s has failed: it reads no answer before it has sent everything",
  async (path, type, head) => {
    const { admin, server } = examples;
    const [{ formId }] = (await admin.get("form/?limit=1")).json.forms;
    const folder = join(server.dataFolder, "files");
    // With its folder gone the server can't store the upload, which brings about the failure.
    await rename(folder, `${folder} away`);
    const upload = request(`${server.address}/api/${path.replace(":formId", formId)}`, {
      method: "POST",
      headers: { ...admin.identity, "content-type": type },
    });
    // Both listeners are set before anything is sent, so neither event can be missed. The 20 MiB
    // are far more than connections usually buffer, so `finish` comes only if the server reads on
    // after its failure.
    const sent = once(upload, "finish");
    const answered = once(upload, "response");
    upload.end(Buffer.concat([Buffer.from(head), Buffer.alloc(20 * 2 ** 20), Buffer.from("\r\n--x--\r\n")]));
    await sent;
    const [{ statusCode }] = await answered;
    // The folder is put back before the check, so a wrong status doesn't spoil other tests.
    await rename(`${folder} away`, folder);
    expect(statusCode).toBe(500);
  },
);
