import { Collection } from "./Collection.ts";
import { UnusableFolder } from "./claimFolder.ts";
import type { Database } from "./Database.ts";
import type { Store } from "./openStore.ts";
import { renewTakenResults } from "./renewTakenResults.ts";
import { sql } from "./sql.ts";

/**
 * Of the stored data. Raise it with each change that an earlier server would misread: from then on, that one refuses the folder.
 * The texts of all documents are then indexed anew, which a change in what searches read needs, too.
 */
const FORMAT = 9;

/** A later server may have noted a format that this one can't read. */
export function mustKnowFormat(database: Database, folder: string): void {
  if (database.format > FORMAT)
    throw new UnusableFolder(
      `The folder ${folder} holds the data of a later Vexo, which this one would misread. Start that one, or name another folder in DATA.`,
    );
}

/** Converts what earlier servers have stored, once. Each step finds what an earlier start, which was broken off, has left to do. */
export async function updateFormat(store: Store, database: Database): Promise<void> {
  if (database.format === FORMAT) return;
  await store.transaction(() => {
    noteOwnAddresses(store);
    addNamesOfPoints(store);
    listLastWrites(database);
    packBrought(database);
    setUsersApart(store);
    renewTakenResults(store, database);
    store.forms.texts.renew();
  });
  for (const part of Object.values(store))
    if (part instanceof Collection) await store.transaction(() => part.splitLong());
  database.format = FORMAT;
}

/** Whoever had signed in, or set a password, had once read a mail at the address that is their name. */
function noteOwnAddresses({ users, passwords }: Store): void {
  for (const user of users.where(({ ownAddress }) => ownAddress === undefined))
    if (user.lastLogin || passwords.get(user.userId)) users.change(user, { ownAddress: user.userName });
}

/** The schemas of measurement tables once had no place for the names of points that are chosen from a list. */
function addNamesOfPoints({ templates }: Store): void {
  for (const template of templates.all()) {
    const keys = new Set(template.keyMap.map(({ key }) => key));
    const keyMap = template.keyMap.flatMap((row) => {
      const key = `${row.key}-display`;
      if (row.listReference?.property !== "mp" || keys.has(key)) return [row];
      return [row, { ...row, key, name: row.name && `${row.name}-display`, listReference: undefined }];
    });
    if (keyMap.length > template.keyMap.length) templates.change(template, { keyMap });
  }
}

/** What the last copy had brought to a document once stood beside the list of what all have. */
function listLastWrites(database: Database): void {
  const last = sql`json_patch(coalesce(item -> '$.arrivals[0]', '{}'), item -> '$.lastWrite')`;
  const isWhole = sql`json(iif(item -> '$.lastWrite.brought' IS NULL, 'true', 'false'))`;
  const arrival = sql`json_set(${last}, '$.lastChange', item ->> '$.content.lastChange', '$.isWhole', ${isWhole})`;
  const listed = sql`json_set(json_insert(item, '$.arrivals', json('[]')), '$.arrivals[0]', ${arrival})`;
  database.write(
    sql`UPDATE forms SET item = json_remove(${listed}, '$.lastWrite') WHERE item -> '$.lastWrite' IS NOT NULL`,
  );
}

/** What copies have brought was once a part of the document. */
function packBrought(database: Database): void {
  const content = sql`json_object('formId', forms.id, 'content', value -> '$.brought')`;
  // As a text: that is read for itself.
  const packed = sql`json_set(value, '$.brought', ${content} || '')`;
  const isPart = sql`json_type(value, '$.brought') = 'object'`;
  const arrivals = sql`SELECT json_group_array(json(iif(${isPart}, ${packed}, value))) FROM json_each(item, '$.arrivals')`;
  database.write(
    sql`UPDATE forms SET item = json_set(item, '$.arrivals', json((${arrivals}))) WHERE instr(item, '"brought":{')`,
  );
}

/** Lists that the server fills once held the users among their own items. */
function setUsersApart({ lists, users, formerUsers }: Store): void {
  for (const list of lists.where(({ autoPopulate, userItems }) => Boolean(autoPopulate) && !userItems)) {
    const userItems = list.items.filter(({ id }) => users.get(id) ?? formerUsers.get(id));
    lists.change(list, { items: list.items.filter((item) => !userItems.includes(item)), userItems });
  }
}
