/*
 * Keeps this device's list of exports in local storage, and takes out those whose `owner` isn't
 * the present one: once when the stored list has loaded, and again at a change of user.
 */
import { Collection } from "../../base/records/Collection";
import { LocalStorage } from "../../base/records/LocalStorage";
import { app } from "../../core/app";
import { presentOwner } from "../../core/session/presentOwner";
import { Download } from "./Download";

/** The exports that this device has asked for. */
export const Downloads = new Collection(Download, {
  id: "Downloads",
  storage: new LocalStorage<Download>("Downloads"),
  writesAtOnce: true,
});

void Downloads.load().then(dropOthersExports);
app.on("userchange", dropOthersExports);

function dropOthersExports(): void {
  Downloads.remove(Downloads.records.filter(({ owner }) => owner !== presentOwner()));
}
