import { Collection } from "../../base/records/Collection";
import { LocalStorage } from "../../base/records/LocalStorage";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { Download } from "./Download";

/** The exports that this device has asked for. */
export const Downloads = new Collection(Download, {
  id: "Downloads",
  storage: new LocalStorage<Download>("Downloads"),
  writesAtOnce: true,
});

void Downloads.load().then(dropOthersExports);
app.on("userchange", dropOthersExports);

/** Who works for which company on this device, signed in or not. */
export function presentOwner(): string {
  const user = Account.getUser();
  return [user?.userId, user?.tenantId, user?.partnerId].join();
}

function dropOthersExports(): void {
  Downloads.remove(Downloads.records.filter(({ owner }) => owner !== presentOwner()));
}
