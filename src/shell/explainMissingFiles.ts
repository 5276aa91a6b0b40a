import { raise } from "../base/events/raise";
import { sendPlain } from "../base/transfer/http";
import { UI } from "../ui/UI";

/** Tells why a part of the application doesn't load when it is needed. */
export function explainMissingFiles(): void {
  window.addEventListener("vite:preloadError", async () => {
    const response = await sendPlain({ url: location.origin });
    if (response.status !== 200) raise({ response });
    // The server is there, but has the files of a newer version only.
    else if (await UI.confirm("Vexo Was Updated", "This page belongs to an older version. Reload it now?"))
      location.reload();
  });
}
