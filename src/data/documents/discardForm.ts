import { text } from "../../base/records/fields";
import { LocalStorage } from "../../base/records/LocalStorage";
import { record } from "../../base/records/record";
import { isUnanswered, RequestError } from "../../base/transfer/http";
import { app } from "../../core/app";
import { heldFor, idOfCopy, isHeldForOwner } from "../heldFor";
import type { Form } from "./Form";
import { removeLocalForm } from "./removeLocalForm";
import { unlockForm } from "./unlockForm";

/** A document that this device has let go. It is noted until the server knows, also after the page was closed. */
class LetGo extends record({ id: text(), formId: text(), heldFor }, { id: "id" }) {}

const storage = new LocalStorage<LetGo>("LetGo");

/** Takes a document off this device with all that was changed in it, and lets others have it. */
export async function discardForm(form: Form): Promise<void> {
  await removeLocalForm(form);
  if (!form.phantom) await letGo(form.formId);
}

/** Gives a lock back. Without an answer, or a session, that is done as soon as there is one. */
export async function letGo(formId = ""): Promise<void> {
  noteLetGo(formId);
  await giveLocksBack();
}

/** For a page that is being left: the lock is given back when it is open again. */
export function noteLetGo(formId: string): void {
  storage.write(noteOf(formId));
}

/** The user takes a document again: its lock stays. */
export async function holdAgain(formId: string): Promise<void> {
  await storage.erase(noteOf(formId));
}

/** Gives back the locks of all documents that the user has let go. */
async function giveLocksBack(): Promise<void> {
  const { data } = await storage.read();
  const failures = await Promise.all(
    data.filter(isHeldForOwner).map(({ formId }) => giveBack(String(formId)).catch((error) => error)),
  );
  if (failures.some(isUnanswered)) app.once("serverback", () => void giveLocksBack());
}

async function giveBack(formId: string): Promise<void> {
  try {
    await unlockForm({ formId }, { silent: true });
  } catch (error) {
    const isOver = error instanceof RequestError && [403, 404].includes(error.status);
    if (!isOver) throw error; // the next answer or sign-in covers it
  }
  await storage.erase(noteOf(formId));
}

app.on("userchange", () => void giveLocksBack());

function noteOf(formId: string): LetGo {
  return new LetGo({ id: idOfCopy(formId), formId });
}
