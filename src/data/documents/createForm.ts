/*
 * Builds a new document from a template and an optional data set and puts it into Forms, with no
 * server request made here. The caller gets the very record that Forms was given, marked as dirty,
 * phantom and not yet valid.
 */
import { timestamp } from "../../base/dates/times";
import { withPresentItems } from "../../base/templates/withPresentItems";
import { copyDeep } from "../../base/values/copyDeep";
import { Account } from "../../core/session/Account";
import { Lists } from "../lists/Lists";
import type { DataSet } from "../templates/AbstractTemplate";
import type { Template } from "../templates/Template";
import { Form } from "./Form";
import { Forms } from "./Forms";

/** Makes a new document of a template on this device, with the values of one of its sets of default data. */
export function createForm(
  { templateId, keyMap, lastChange }: Template,
  dataSet?: DataSet,
  more: Partial<Pick<Form, "taskEventId" | "parentIds" | "editCached">> = {},
): Form {
  const listOf = (listId: string) => Lists.findBy("listId", listId);
  // The deep copy keeps edits in the document from reaching the template's default data. Without a
  // data set the values start from an empty list.
  const form = new Form({
    templateId,
    begunWith: lastChange,
    foundHidden: {},
    sortDate: timestamp(),
    data: copyDeep(withPresentItems(dataSet?.data ?? [], keyMap, listOf)),
    dirty: true,
    valid: false,
    phantom: true,
    begunAs: Account.isLoggedIn() ? undefined : lastUser(),
    ...more,
  });
  Forms.add(form);
  return form;
}

/**
 * When no user is known, this still returns an object, with all three fields undefined. A
 * signed-in session has no begunAs at all.
 */
function lastUser(): Form["begunAs"] {
  const { userId, name, email } = Account.getUser() ?? {};
  return { userId, name, email };
}
