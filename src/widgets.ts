import { adminScreens } from "./admin/screens";
import { chatScreens } from "./chat/screens";
import { sessionScreens } from "./core/screens";
import { designerScreens } from "./designer/screens";
import { documentScreens } from "./documents/screens";
import { formScreens } from "./forms/screens";
import { portalScreens } from "./portal/screens";
import { taskScreens } from "./tasks/screens";
import type { Directory } from "./ui/screens";

/** The directory of all screens. Each area declares its own; their code loads when they are first shown. */
export const screens: Directory = {
  ...sessionScreens,
  ...formScreens,
  ...taskScreens,
  ...portalScreens,
  ...designerScreens,
  ...documentScreens,
  ...chatScreens,
  ...adminScreens,
};
