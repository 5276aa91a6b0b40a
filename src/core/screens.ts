/*
 * Lists the session's windows: the declaration gives the type of their inputs and answers, the map
 * says how each is loaded.
 */
import type { Directory } from "../ui/screens";
import Login from "./session/Login";

declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-login": { inputs: undefined; answer: boolean };
    "vexo-switch-account": { inputs: undefined; answer: undefined };
    "account-setpassword": { inputs: undefined; answer: undefined };
  }
}

/**
 * `satisfies` checks the map but keeps its exact keys in the type.
 */
export const sessionScreens = {
  "vexo-login": async () => ({ default: Login }), // the start has it already
  "vexo-switch-account": () => import("./session/SwitchAccount"),
  "account-setpassword": () => import("./session/SetPassword"),
} satisfies Directory;
