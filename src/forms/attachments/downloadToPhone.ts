import { html } from "../../base/text/html";
import { Request } from "../../core/requests/Request";
import { browserFacts } from "../../platform/browser";
import { phoneShell } from "../../platform/phoneShell";
import type { SharedFolder } from "../../platform/sharedStorage";
import { UI } from "../../ui/UI";

const ANDROID_STORAGE = "file:///storage/emulated/0/";
const TIMEOUT = 230_000;

/** Puts an attachment into the phone's folder "Download", and notifies the user how that went. */
export async function downloadToPhone(address: string, name: string, isPhantom?: boolean): Promise<void> {
  const quoted = html`"${name}".`;
  try {
    const folder = await openDownloads();
    const content = await orElse(`Failed to download ${quoted}`, () => fetchFile(address, isPhantom));
    const file = await orElse(`Failed to create ${quoted}`, async () =>
      folder.create(await freeName(folder, name)),
    );
    await orElse(`Failed to save ${quoted}`, () => file.write(content));
    UI.ghostMsg(`Downloaded ${quoted}`);
  } catch (error) {
    if (!(error instanceof Failure)) throw error;
    await UI.alert("Error", error.message);
  }
}

/** A step that didn't succeed, in words for the user. */
class Failure extends Error {}

async function orElse<T>(message: string, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (cause) {
    throw new Failure(message, { cause });
  }
}

async function openDownloads(): Promise<SharedFolder> {
  const storage = phoneShell()?.sharedStorage;
  const folders = await orElse("Failed to access filesystem.", async () => {
    if (!storage) throw new Error("This phone has no storage for files.");
    return storage.open();
  });
  const root = browserFacts().os === "Android" ? ANDROID_STORAGE : folders.documents;
  const top = await orElse("Failed to access files.", () => folders.folderAt(root));
  return orElse("Failed to access Download folder.", () => top.ensureFolder("Download"));
}

/** The address itself lets the file go: the session's cookie isn't for the place where files lie. */
async function fetchFile(url: string, isPhantom?: boolean): Promise<Blob> {
  const params = { phantom: isPhantom || undefined };
  const answer = await Request.raw({ url, params, binary: true, withCredentials: false, timeout: TIMEOUT });
  return new Blob([answer.responseBytes ?? ""], { type: answer.contentType });
}

/** The name decides about no other folder, and takes no other file's place. */
async function freeName(folder: SharedFolder, given: string): Promise<string> {
  const name = given.replace(/[/\\]/g, "");
  const [, stem, extension] = /^(.+?)(\.[^.]*)?$/.exec(name) ?? [name, name, ""];
  let free = name;
  for (let count = 1; await folder.has(free); count++) free = `${stem} (${count})${extension ?? ""}`;
  return free;
}
