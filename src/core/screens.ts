import type { Directory } from "../ui/screens";

declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-login": { inputs: undefined; answer: boolean };
    "vexo-switch-account": { inputs: undefined; answer: undefined };
    "account-setpassword": { inputs: undefined; answer: undefined };
  }
}

export const sessionScreens = {
  "vexo-login": () => import("./session/Login"),
  "vexo-switch-account": () => import("./session/SwitchAccount"),
  "account-setpassword": () => import("./session/SetPassword"),
} satisfies Directory;
