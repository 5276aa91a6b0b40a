/*
 * Lets several users chat, and two of them call each other, against one real server, and checks
 * what each sees on a device of their own. Each test signs in on new devices, but the server's
 * data stays, so channels and messages of earlier tests are still there. Several tests disturb the
 * line on purpose: the server is stopped, an answer dropped, a session ended or a hub cut. The
 * call runs with a fake camera and a recorded voice, and every track it captures is noted, to see
 * at the end that it was released.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, inject, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { chooseForAccount, enterCredentials, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { bubble, button, messageBox, write } from "./steps.ts";

const phone = { width: 390, height: 800 };

let vexo: Vexo;

beforeAll(async () => {
  // The browser gets a fake camera and microphone, hears the recorded file through the latter,
  // grants access without asking, and may connect two pages on the same machine. The file is
  // written while this list is built, so it exists before the browser starts.
  vexo = await openVexo([
    "--use-fake-device-for-media-stream",
    `--use-file-for-fake-audio-capture=${recordVoice()}`,
    "--use-fake-ui-for-media-stream",
    "--allow-loopback-in-peer-connection",
  ]);
});
// Closing the devices also ends their calls and connections, so that no page of one test reacts to
// messages of the next.
afterEach(() => Promise.all(vexo.browser.contexts().map((device) => device.close())));
afterAll(() => vexo.end());

/**
 * The name has to match exactly, since a part of a longer name would do otherwise.
 */
const grid = (page: Page, name: string) => page.getByRole("grid", { name, exact: true });
const unreadMark = (page: Page) => page.locator(".portal-chat-tool__unread");

/**
 * Returns the page so that the call can be wrapped around signing in. Without a channel, the chat
 * is left at what it shows by itself.
 */
async function openChat(page: Page, channel?: string): Promise<Page> {
  await page.locator(".portal-chat-tool").click();
  if (channel) await grid(page, "Direct Messages").getByText(channel, { exact: true }).click();
  return page;
}

/** Presses Enter, as long as that is needed, on a message that came back into its box. */
function sendUntilSent(page: Page, text: string): Promise<void> {
  return expect
    .poll(async () => {
      // Each round presses Enter again and then counts, so a message that came back into its box
      // is sent anew. The polling ends when the message is shown exactly once.
      await messageBox(page).press("Enter");
      return bubble(page, text).count();
    })
    .toBe(1);
}

test("one creates a channel and writes; the other, on a phone, sees it at once and answers", async () => {
  const [minh, clara] = await Promise.all([
    signIn(await vexo.newDevice(), "inspector@vexo.example"),
    signIn(await vexo.newDevice(phone), "designer@vexo.example"),
  ]);
  await openChat(clara, "Ingrid Solberg, Jonas Lindqvist");
  // The mark has to be gone before the other one writes. When it appears again below, it can then
  // come from the new message.
  await unreadMark(clara).waitFor({ state: "detached" });
  await button(clara, "Close").click();

  await openChat(minh);
  await button(minh, "Create").click();
  await grid(minh, "Users").getByText("Clara Nyberg").click();
  await expectAccessible(minh);
  await button(minh, "Create with 1 user").click();
  await button(minh, "Create with 1 user").click();
  // The tags are part of the text. Taken as markup, they would vanish from the bubble, and the
  // search for the full text would fail.
  await write(minh, "Is <b>this</b> field needed?");

  await unreadMark(clara).waitFor();
  await openChat(clara, "Minh Tran");
  await bubble(clara, "Is <b>this</b> field needed?").waitFor();
  await unreadMark(clara).waitFor({ state: "detached" });
  await messageBox(clara).fill("Yes & no.");
  await button(clara, "Send").click();
  await bubble(minh, "Yes & no.").waitFor();
  await clara.keyboard.type("Why?"); // the box has kept the focus
  await expect.poll(() => messageBox(clara).inputValue()).toBe("Why?");
  await expectAccessible(minh);
});

test("a document gets a channel after a question, and opens from it", async () => {
  const page = await signIn(await vexo.newDevice());
  await page.getByLabel("Search documents").fill("FO-10231");
  await page.keyboard.press("Enter");
  // More than one row can match the number in this tree, and a locator with several matches
  // refuses to act, so the last one is chosen.
  const row = page.getByRole("treegrid", { name: "Documents" }).getByRole("row", { name: "FO-10231" }).last();
  await button(row, "Document menu").click();
  await page.getByRole("menuitem", { name: "Chat" }).click();
  await button(page, "Yes").click();
  await write(page, "Why was this rejected?");
  await bubble(page, "Why was this rejected?").waitFor();

  await button(page.getByRole("dialog"), "Close").click();
  await row.locator("[data-part=chat]").click();
  await bubble(page, "Why was this rejected?").waitFor();
  await button(page, "Options").click();
  await page.getByRole("menuitem", { name: "Topics" }).click();
  await page.getByRole("menuitem", { name: "FO-10231" }).click();
  await expect.poll(() => page.title()).toContain("FO-10231");
});

test("a notification opens the chat on its message", async () => {
  const page = await signIn(await vexo.newDevice());
  await page.locator(".portal-inbox-tool").click();
  const notification = grid(page, "Notifications").getByRole("row", { name: "Our QA manager" });
  await button(notification, "Show chat message").click();
  await page.locator(".vexo-chat-highlight-msg").getByText("Our QA manager").waitFor();
});

test("what is written while the server is away, or whose answer is lost, arrives once", async () => {
  const [ingrid, lan] = await Promise.all([
    openChat(await signIn(await vexo.newDevice()), "Lan Pham"),
    openChat(await signIn(await vexo.newDevice(), "admin@partner.example")),
  ]);
  // The channel is found by a message shown in its line, not by the name of its members.
  await grid(lan, "Direct Messages").getByText("Good, I'll tell him.").click();
  await bubble(lan, "Good, I'll tell him.").waitFor();
  await vexo.stopServer();
  await write(ingrid, "Thursday is fine.");
  await ingrid.getByText("Your message was not sent.").waitFor();
  await vexo.startAgain();

  // Ordered after the restart, so that it meets the repeated sending. The first try failed for
  // another reason, as no server was there.
  await vexo.order({ method: "POST", path: "chat/channels/*/messages", drop: "answer" });
  await sendUntilSent(ingrid, "Thursday is fine.");
  await bubble(lan, "Thursday is fine.").waitFor({ timeout: 50_000 }); // the hub takes its time to come back
  await ingrid.reload();
  await openChat(ingrid, "Lan Pham");
  // The older message shows that the channel has loaded. After the reload, the count below speaks
  // of what the server has kept and no longer of what the page remembered.
  await bubble(ingrid, "Good, I'll tell him.").waitFor();
  await expect.poll(() => bubble(ingrid, "Thursday is fine.").count()).toBe(1);
}, 120_000);

test("who is signed out while writing finds the message after signing in again, and sends it", async () => {
  const device = await vexo.newDevice();
  const page = await openChat(await signIn(device), "Minh Tran");
  await messageBox(page).fill("Please look at line 4, too.");
  // Takes the session away without the page noticing, so it learns of this from the next request.
  await device.clearCookies();
  await messageBox(page).press("Enter"); // or the read marker finds the session over, a moment before
  await enterCredentials(page, "admin@vexo.example");
  await sendUntilSent(page, "Please look at line 4, too.");
});

test("another company has its own channels, ready to use, and nothing else", async () => {
  const page = await openChat(await signIn(await vexo.newDevice()), "Minh Tran");
  await chooseForAccount(page, "Switch Account");
  await page.getByLabel("Your Account").click();
  await page.getByRole("option", { name: "Fjellheim Sourcing Asia" }).click();
  await button(page, "Switch Account").click();
  // Waits until the former company's channels are gone, or the next steps could still find them.
  await grid(page, "Direct Messages").waitFor({ state: "detached" });

  await openChat(page, "Lan Pham");
  await write(page, "The parcel has arrived.");
  await bubble(page, "The parcel has arrived.").waitFor();
  // One row, the channel just written in: a channel carried over from the former company would
  // raise the count.
  await expect.poll(() => grid(page, "Direct Messages").getByRole("row").count()).toBe(1);
});

test("two people see and hear each other, share a screen, and every device is released at the end", async () => {
  const join = async (userName: string, other: string, size?: typeof phone) => {
    const device = await vexo.newDevice(size);
    // Has to be added before the device opens its page, because the script must wrap the capturing
    // functions before the application calls them.
    await device.addInitScript(noteCapturedTracks);
    const page = await openChat(await signIn(device, userName), other);
    await button(page, "Video call").click();
    await expect.poll(() => page.getByRole("combobox", { name: "Microphone" }).inputValue()).not.toBe("");
    return page;
  };
  const [ingrid, minh] = await Promise.all([
    join("admin@vexo.example", "Minh Tran"),
    join("inspector@vexo.example", "Ingrid Solberg", phone),
  ]);
  await expectAccessible(ingrid);
  expect(await messageBox(ingrid).evaluate((box) => box.matches(":focus"))).toBe(false); // the call has it
  await ingrid.getByRole("combobox", { name: "Microphone" }).click();
  await ingrid.getByRole("option").last().click();

  // Spoils the first attempt to join, so that the message about it can be seen. Both then join in
  // the ordinary way, which also shows that a failed attempt doesn't block the next one.
  await vexo.order({ path: "videohub", status: 503 });
  await button(ingrid, "Join Now").click();
  await ingrid.getByText("Could not join Video Room.").waitFor();
  for (const page of [ingrid, minh]) await button(page, "Join Now").click();
  const tile = (page: Page, name: string) => page.locator(".vexo-videocall-tile", { hasText: name });
  // A video element may be there without receiving anything. Its time moves past 0 only when media
  // really plays.
  const plays = (media: Locator) =>
    expect.poll(() => media.evaluate((element: HTMLMediaElement) => element.currentTime)).toBeGreaterThan(0);
  await plays(tile(ingrid, "Minh Tran").locator("video"));
  await tile(minh, "Ingrid Solberg").locator(".-dominant").waitFor(); // her voice arrives

  // A lost line: each of them leaves for the others, and comes back by itself. Names come with the chat, which is later.
  const before = await tile(ingrid, "Minh Tran").elementHandle();
  await vexo.order({ path: "chathub", status: 503, times: 2 });
  await fetch(`${vexo.address}/api/test/hubs/cut`, { method: "POST" });
  // The old tile must be gone before playing is checked again. Its video has long passed 0 and
  // would satisfy the check without any new connection.
  await expect.poll(() => before?.evaluate(({ isConnected }) => isConnected)).toBe(false);
  for (const [page, other] of [
    [ingrid, "Minh Tran"],
    [minh, "Ingrid Solberg"],
  ] as const)
    await plays(tile(page, other).locator("video"));

  await button(minh, "Mute microphone").click();
  await tile(ingrid, "Minh Tran").getByRole("img", { name: "Muted" }).waitFor();
  await button(ingrid, "Share screen").click();
  await tile(minh, "Minh Tran").waitFor({ state: "hidden" });
  // Asks for the visible video, as the tile may hold another that is hidden while the screen is
  // shared.
  await plays(tile(minh, "Ingrid Solberg").locator("video:visible"));

  await button(minh, "Leave").click();
  await tile(ingrid, "Minh Tran").waitFor({ state: "detached" });
  // Signs out in the middle of the call, so that the devices are released on this way too, and not
  // just by leaving as on the phone.
  await chooseForAccount(ingrid, "Sign Out");
  await button(ingrid, "Leave").waitFor({ state: "detached" });
  // The set folds equal states into one, so ["ended"] means that no track is still live. It also
  // fails when nothing was captured, as the list would then be empty. The expression is passed as
  // text because `capturedTracks` exists in the page and not in this module.
  for (const page of [ingrid, minh])
    await expect
      .poll(() => page.evaluate("[...new Set(capturedTracks.map((track) => track.readyState))]"))
      .toEqual(["ended"]);
}, 120_000);

/** Runs in the page. */
function noteCapturedTracks(): void {
  const capturedTracks: MediaStreamTrack[] = [];
  // The window gets the same array that the wrappers below add to, so tracks captured later are
  // found there as well.
  Object.assign(window, { capturedTracks });
  for (const name of ["getUserMedia", "getDisplayMedia"] as const) {
    // The browser's function must be called on its own object. Taken off it without binding, it
    // would throw.
    const capture = navigator.mediaDevices[name].bind(navigator.mediaDevices);
    navigator.mediaDevices[name] = async (wishes?: MediaStreamConstraints) => {
      const stream = await capture(wishes);
      // Keeps the tracks themselves and no copies, so that their state can be read after the call.
      capturedTracks.push(...stream.getTracks());
      return stream;
    };
  }
}

/** Writes a sound that rises and falls like talk. The fake microphone's own beep is too short to be noticed surely. */
function recordVoice(): string {
  const rate = 48_000;
  // Two seconds, or 96,000 samples. All the waves below complete whole turns in this time, the
  // slowest change of loudness seven of them, so the sound can be repeated without a jump.
  const samples = Int16Array.from({ length: 2 * rate }, (_, index) => {
    // The angle of a wave that turns once a second: at index 48,000 it is one full turn. A factor
    // before it is therefore a frequency in hertz.
    const turn = (2 * Math.PI * index) / rate;
    // The pitch swings around 220 Hz by 2 × 40 = 80 Hz, so from 140 to 300 Hz, twice a second.
    const phase = 220 * turn + 40 * Math.sin(2 * turn);
    const tone = Math.sin(phase) + Math.sin(2 * phase) + Math.sin(3 * phase);
    // The sum of three sines stays within 3 and the loudness within 1.6, so no sample exceeds 6000
    // × 3 × 1.6 = 28,800. That fits the 16-bit limit of 32,767; a larger factor could wrap around
    // and crackle.
    return 6000 * tone * (1 + 0.6 * Math.sin(3.5 * turn));
  });
  // Uncompressed, one channel, 48 kHz, 16 bits; the two lengths follow.
  const header = Buffer.from(
    "524946460000000057415645666d7420100000000100010080bb000000770100020010006461746100000000",
    "hex",
  );
  // This length counts all that follows the first 8 bytes: the other 36 of the header and the
  // 192,000 of the samples, 192,036 in all. The one at byte 40 counts the samples alone.
  header.writeUInt32LE(36 + samples.byteLength, 4);
  header.writeUInt32LE(samples.byteLength, 40);
  const path = join(inject("webFolder"), "voice.wav"); // removed with the folder
  writeFileSync(path, Buffer.concat([header, Buffer.from(samples.buffer)]));
  return path;
}
