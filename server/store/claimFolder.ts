import { accessSync, constants, existsSync, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import Sqlite from "libsql";
import { isDiskFull } from "./isDiskFull.ts";

/** The server can't use a data folder. The message is meant for whoever starts it. */
export class UnusableFolder extends Error {}

/** Takes a data folder for this server alone, and returns how to give it back. A crash gives it back too. */
export function claimFolder(folder: string): () => void {
  if (["tenants.json", "users.json"].some((name) => existsSync(join(folder, name))))
    throw new UnusableFolder(
      `The folder ${folder} holds the data of an earlier Vexo, which this one can't read. Move it away, or name another one in DATA.`,
    );
  mustBeWritable(folder);
  const lock = new Sqlite(join(folder, "lock"));
  try {
    lock.exec("PRAGMA journal_mode = OFF; BEGIN EXCLUSIVE");
  } catch (error) {
    lock.close();
    if (!(error instanceof Sqlite.SqliteError) || error.code !== "SQLITE_BUSY") throw error;
    throw new UnusableFolder(
      `Another Vexo is running on the folder ${folder}. Stop it, or name another folder in DATA.`,
    );
  }
  return () => {
    if (lock.open) lock.close();
  };
}

/** Returns the error in plain words if it says that the database is damaged, or the disk full, and as it is otherwise. */
export function explainDamage(error: unknown, folder: string): unknown {
  if (isDiskFull(error))
    return new UnusableFolder(
      `Vexo can't write to the folder ${folder}: its disk is full, or damaged. Make room, and start again.`,
      { cause: error },
    );
  if (!/^SQLITE_(CORRUPT|NOTADB)/.test(Object(error).code)) return error;
  return new UnusableFolder(
    `The database in the folder ${folder} is damaged. Restore the folder from a backup, or name another one in DATA.`,
    { cause: error },
  );
}

/** SQLite would open a file that it may only read, and the server would start and refuse every change. */
function mustBeWritable(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const own = readdirSync(folder).filter((name) => /^(vexo\.db.*|lock|files|outbox)$/.test(name));
    for (const name of [".", ...own]) accessSync(join(folder, name), constants.W_OK);
  } catch (cause) {
    throw new UnusableFolder(
      `Vexo can't write to the folder ${folder}. Give this user the right to, or name another folder in DATA.`,
      { cause },
    );
  }
}
