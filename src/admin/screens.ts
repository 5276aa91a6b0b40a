import type { Directory } from "../ui/screens";

declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-service-tenants": { inputs: { createAccount?: object }; answer: undefined };
    "vexo-invite-partner": { inputs: undefined; answer: undefined };
  }
}

export const adminScreens: Directory = {};
