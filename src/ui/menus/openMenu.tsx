import { openView } from "../screens/openWindows";
import { ViewController } from "../screens/ViewController";
import { view } from "../screens/view";
import { Menu, type MenuProps } from "./Menu";

class MenuController extends ViewController<Omit<MenuProps, "onClose">> {}

const OpenedMenu = view(MenuController, (menu: MenuController) => (
  <Menu {...menu.inputs} onClose={() => menu.end()} />
));

/** Opens a menu where no button holds it: at a row's icon, or where the user clicked. Resolves when it has closed. */
export async function openMenu(settings: Omit<MenuProps, "onClose">): Promise<void> {
  await openView(OpenedMenu, settings);
}
