import type { Directory } from "../ui/screens";

declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-manage-tags": { inputs: undefined; answer: undefined };
    "vexo-manage-users": { inputs: undefined; answer: undefined };
    "vexo-tasks": { inputs: undefined; answer: undefined };
    "vexo-service-tenants": { inputs: { createAccount?: object }; answer: undefined };
    "vexo-invite-partner": { inputs: undefined; answer: undefined };
  }
}

export const adminScreens: Directory = {
  "vexo-manage-tags": () => import("./tags/TagsWindow"),
};
