/*
 * Checks what PlatformFacts makes of a page: whether the application can run there, which brand it
 * shows, and what changes inside the phone shell. The facts function supplies a page that passes,
 * and each case replaces just the parts it is about. Only the last test sets the global shell,
 * which is removed again after each test.
 */
import { afterEach, expect, test } from "vitest";
import { type PageFacts, PlatformFacts } from "./Info";

const chrome = (version: string) =>
  `Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 Chrome/${version} Safari/537.36`;
const safari = (version: string) =>
  `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/${version} Safari/605.1.15`;
/**
 * The browser's own version stays at 27.0 while the engine varies, so the cases show that the
 * engine's version decides.
 */
const samsung = (engine: string) =>
  `Mozilla/5.0 (Linux; Android 14; SM-X210) AppleWebKit/537.36 SamsungBrowser/27.0 Chrome/${engine} Safari/537.36`;

/**
 * The address is given as text and parsed last, so that the spread cannot put the text back in
 * place of the URL.
 */
function facts(page: Partial<Omit<PageFacts, "address">> & { address?: string } = {}) {
  return new PlatformFacts({
    userAgent: chrome("92.0.4515.1"),
    productDomain: "vexo.example",
    objectDatabase: true,
    secure: true,
    ...page,
    address: new URL(page.address ?? "https://app.vexo.example/"),
  });
}

afterEach(() => {
  globalThis.vexoPhoneShell = undefined;
});

test.each([
  [{ userAgent: chrome("91.9") }, false],
  [{ userAgent: chrome("92.0.4515") }, true],
  [
    { userAgent: chrome("140.0").replace("Chrome", "HeadlessChrome"), address: "http://localhost:4100/" },
    true,
  ],
  [{ secure: false }, false],
  [{ objectDatabase: false }, false],
  [{ userAgent: "Mozilla/5.0 (Windows NT 10.0; rv:89.0) Gecko/20100101 Firefox/89.0" }, false],
  [{ userAgent: `${chrome("92.0")} OPR/78.0` }, true],
  [{ userAgent: samsung("91.0") }, false],
  [{ userAgent: samsung("125.0.0.0") }, true],
  [{ userAgent: safari("15.3.1") }, false],
  [{ userAgent: safari("15.4") }, true],
  [{ userAgent: safari("15.4"), address: "https://vexo.example/" }, true],
  [{ userAgent: safari("15.4"), address: "https://novexo.example/" }, false],
  [{ userAgent: safari("15.4"), address: "https://vexo.example.org/" }, false],
])("the platform %j can run the application: %s", (page, compatible) => {
  expect(facts(page).compatible).toBe(compatible);
});

// Without a parameter, the second word from the right counts: 22 in 10.1.22.3. localhost has no
// such word and takes the default, as does a parameter with dots or slashes.
test.each([
  ["https://acme.vexo.example/", "vexo"],
  ["https://acme.example/", "acme"],
  ["http://localhost:4100/", "vexo"],
  ["http://10.1.22.3:4100/", "22"],
  ["https://a.b.example/?branding=acme-2", "acme-2"],
  ["https://a.b.example/?branding=", ""],
  ["https://a.b.example/?branding=../../evil", "vexo"],
])("the brand at %s is %j", (address, branding) => {
  expect(facts({ address }).branding).toBe(branding);
});

test("the phone shell decides what the device can do", async () => {
  let becomeReady = () => {};
  const ready = new Promise<void>((resolve) => {
    becomeReady = resolve;
  });
  // The shell has to be in place before facts is called, since the constructor looks for it once.
  globalThis.vexoPhoneShell = {
    windows: false,
    deviceId: "device-1",
    ready,
    onBackButton() {},
  };
  // An insecure page would fail in a browser; the shell makes it compatible without that check.
  const info = facts({ secure: false });
  expect(info).toMatchObject({
    compatible: true,
    phoneShell: true,
    camera: true,
    supportsNativeFileDialog: false,
    supportsBinaryFileSystemAPI: true,
  });

  const anonymous = info.getSystemUUID();
  // Until the shell is ready, the id is a hash that includes the user's id, so another user
  // changes it.
  info.currentUserId = () => "user-1";
  expect(info.getSystemUUID()).not.toBe(anonymous);
  becomeReady();
  // The constructor began waiting for ready earlier than this line, so uuid is set by the time the
  // test goes on.
  await ready;
  expect(info.getSystemUUID()).toBe("device-1");
});
