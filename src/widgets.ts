import { adminScreens } from "./admin/screens";
import { chatScreens } from "./chat/screens";
import type { ComponentDirectory } from "./core/embedding/EmbeddedLayer";
import { sessionScreens } from "./core/screens";
import { designerScreens } from "./designer/screens";
import { documentScreens } from "./documents/screens";
import { formScreens } from "./forms/screens";
import { portalComponents, portalScreens } from "./portal/screens";
import { taskComponents, taskScreens } from "./tasks/screens";
import type { Directory, PackageAlias } from "./ui/screens/directory";

/** The directory of all screens. Each area declares its own; their code loads when they are first shown. */
export const screens: Omit<Required<Directory>, PackageAlias> = {
  ...sessionScreens,
  ...formScreens,
  ...taskScreens,
  ...portalScreens,
  ...designerScreens,
  ...documentScreens,
  ...chatScreens,
  ...adminScreens,
};

/** The components that the areas add to the embedded layer's export table. They load when first shown, too. */
export const embeddedComponents: ComponentDirectory = {
  ...taskComponents,
  ...portalComponents,
};
