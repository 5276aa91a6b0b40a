import type { ReactNode } from "react";
import { Account } from "./Account";

/** For views that load by themselves: once the session has run out, they don't. Using them then asks for a sign-in. */
export function SessionWatch({ children }: { children: ReactNode }) {
  return (
    <div style={{ display: "contents" }} onClickCapture={askIfSignedOut} onInputCapture={askIfSignedOut}>
      {children}
    </div>
  );
}

function askIfSignedOut(): void {
  if (!Account.isLoggedIn()) Account.promptLogin();
}
