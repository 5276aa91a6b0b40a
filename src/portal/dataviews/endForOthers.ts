import { app } from "../../core/app";
import { presentOwner } from "../../core/session/presentOwner";
import type { AnyController } from "../../ui/screens";

/** Ends a window when its user signs out or goes on for another company, also in another tab. */
export function endForOthers(window: AnyController): void {
  const owner = presentOwner();
  const check = (signedIn: boolean) => {
    if (!signedIn || presentOwner() !== owner) window.end();
  };
  app.on("userchange", check, window.ended);
}
