import { observer } from "mobx-react-lite";
import { GhostMessage } from "../boxes/GhostMessage";
import { Tips } from "../tips/Tips";
import { Guard } from "./Guard";
import { openWindows } from "./openWindows";
import { ScreenContext } from "./ScreenContext";

/** All open windows, the tip and the short message, drawn once in the page. */
export const Windows = observer(() => (
  <>
    {openWindows
      .filter(({ controller }) => !controller.hidden)
      .map(({ id, view, controller }) => (
        <Guard key={id} name={controller.constructor.name} onError={() => controller.end()}>
          <ScreenContext value={controller}>
            <view.Draw controller={controller} />
          </ScreenContext>
        </Guard>
      ))}
    <Tips />
    <GhostMessage />
  </>
));
