import { deviceOwner } from "../base/page/deviceOwner";
import type { Collection } from "../base/records/Collection";
import type { Entity } from "../base/records/Entity";
import { loaded } from "../base/records/records";
import { Form } from "../data/documents/Form";
import { Forms, formsStorage } from "../data/documents/Forms";
import { idOfCopy } from "../data/heldFor";
import { Lists, listsStorage } from "../data/lists/Lists";
import { withdrawn } from "../data/templates/removeLocalTemplate";
import { Templates, templatesStorage } from "../data/templates/Templates";

type Row = Readonly<Record<string, unknown>>;

/** The templates and lists of all accounts of this device. */
export interface StoredDesigns {
  templates: readonly Row[];
  lists: readonly Row[];
}

export async function readDesigns(): Promise<StoredDesigns> {
  const [templates, lists] = await Promise.all([templatesStorage.read(), listsStorage.read()]);
  return { templates: templates.data, lists: lists.data };
}

/** Makes a stored document that is held for another account one of the user's, with what it can't be opened without. */
export function adoptDocument(row: Row, { templates, lists }: StoredDesigns): Form {
  const isTheirs = ({ heldFor }: Row) => heldFor === row.heldFor;
  const template = templates.find((each) => isTheirs(each) && each.templateId === row.templateId);
  const adopted = template && adoptDesign(Templates, { ...template, ...withdrawn }, "templateId");
  const listIds = new Set<unknown>(adopted?.lists.map(({ listId }) => listId));
  for (const list of lists)
    if (isTheirs(list) && listIds.has(list.listId)) adoptDesign(Lists, { ...list, hidden: true }, "listId");

  const document = { ...row, heldFor: deviceOwner.current, begunAs: undefined, isOthers: false };
  formsStorage.write(loaded(Form, document));
  Forms.loadData([document], { add: true });
  return Forms.find(String(row.id))!;
}

/** Copies a template or list for the user, hidden as long as the server doesn't offer it. Nothing when there is one. */
function adoptDesign<R extends Entity>(store: Collection<R>, row: Row, idName: string): R | undefined {
  const id = String(row[idName]);
  if (store.records.some((record) => record.get(idName) === id)) return undefined;
  const unchanged = { dirty: false, changedFrom: undefined, uploadId: undefined };
  // Without a time, the server's version comes anew.
  const asOnServer = row.dirty ? { ...unchanged, lastChange: undefined } : {};
  const copy = loaded(store.Class, { ...row, ...asOnServer, id: idOfCopy(id), heldFor: deviceOwner.current });
  store.add(copy);
  return copy;
}
