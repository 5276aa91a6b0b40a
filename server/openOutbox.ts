import { mkdirSync, rmSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Mail } from "./Server.ts";
import { newId } from "./store/newId.ts";
import type { Store } from "./store/openStore.ts";

/** Writes mails into a folder in place of sending them. */
export function openOutbox(folder: string, store: Store, log: (line: string) => void) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return async (mail: Mail): Promise<void> => {
    const path = join(folder, `${newId()}.txt`);
    store.afterRollback(() => rmSync(path, { force: true }));
    await writeFile(path, `To: ${mail.to.join(", ")}\nSubject: ${mail.subject}\n\n${mail.text}\n`);
    store.afterCommit(() => log(`A mail to ${mail.to.join(", ")} lies in ${path}`));
  };
}
