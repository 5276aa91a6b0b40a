import type { ReactNode } from "react";
import { Account } from "../../core/session/Account";

/** Once the session has run out, an embedded page neither loads nor switches: using it then asks for a sign-in. */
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
