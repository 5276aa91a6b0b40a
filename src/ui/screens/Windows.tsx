import { observer } from "mobx-react-lite";
import { GhostMessage } from "../boxes/GhostMessage";
import { Guard } from "./Guard";
import { openWindows } from "./openWindows";

/** All open windows and the short message, drawn once in the page. */
export const Windows = observer(() => (
  <>
    {openWindows
      .filter(({ controller }) => !controller.hidden)
      .map(({ id, view, controller }) => (
        <Guard key={id} name={controller.constructor.name} onError={() => controller.end()}>
          <view.Draw controller={controller} />
        </Guard>
      ))}
    <GhostMessage />
  </>
));
