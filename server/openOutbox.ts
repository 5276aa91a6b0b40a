import { mkdirSync, rmSync } from "node:fs";
import { copyFile, link, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { fileNameOf } from "./exports/PlannedFile.ts";
import type { Mail } from "./http/Server.ts";
import { newId } from "./store/newId.ts";
import type { Store } from "./store/openStore.ts";

/** Writes mails into a folder in place of sending them, each with its attachments beside it. */
export function openOutbox(folder: string, store: Store, log: (line: string) => void) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return async (mail: Mail): Promise<void> => {
    const id = newId();
    const names = (mail.attachments ?? []).map(({ name }, index) => safeName(`${id}-${index + 1} ${name}`));
    for (const [index, { path }] of (mail.attachments ?? []).entries()) await attach(names[index], path);
    const path = pathFor(`${id}.txt`);
    await writeFile(path, `${headersOf(mail, names)}\n${mail.text}\n`);
    store.afterCommit(() => log(`A mail to ${mail.to.join(", ")} lies in ${path}`));
  };

  function pathFor(name: string): string {
    const path = join(folder, name);
    store.afterRollback(() => rmSync(path, { force: true }));
    return path;
  }

  /** Another name for the same file takes no time; on another disk it has to be copied. */
  async function attach(name: string, source: string): Promise<void> {
    const path = pathFor(name);
    await link(source, path).catch(() => copyFile(source, path));
  }
}

/** A line break in a value would begin another header. */
function headersOf({ from, to, cc, bcc, subject }: Mail, attachments: string[]): string {
  return Object.entries({ From: from, To: to, Cc: cc, Bcc: bcc, Subject: subject, Attachments: attachments })
    .filter(([, value]) => value?.length)
    .map(
      ([name, value]) =>
        `${name}: ${[value]
          .flat()
          .join(", ")
          .replace(/[\r\n]+/g, " ")}\n`,
    )
    .join("");
}

function safeName(name: string): string {
  const [, base = name, extension = "bin"] = /^(.*)\.(\w{1,8})$/s.exec(name) ?? [];
  return fileNameOf(base, extension);
}
