/*
 * Shows a window that asks for a newer browser, and raises it over the others twice a second.
 * StayInFront draws nothing; it sits inside the Window to get that window's layer from the
 * context.
 */
import { useContext, useEffect } from "react";
import { clock } from "../base/dates/clock";
import { deployment } from "../core/settings/deployment";
import { LayerContext } from "../ui/windows/useLayer";
import { Window } from "../ui/windows/Window";
import { windowStack } from "../ui/windows/WindowStack";

/** Says in several languages that the browser must be updated. Nothing may cover it. */
export function UnsupportedBrowser() {
  const { supportUrl } = deployment;
  return (
    <Window title="Sorry, this browser is not supported" width={420}>
      <StayInFront />
      <p lang="en">Please update your browser.</p>
      <p lang="de">Bitte aktualisieren Sie Ihren Browser.</p>
      <p lang="fr">Veuillez mettre à jour votre navigateur s'il vous plait.</p>
      <p lang="es">Por favor actualice su navegador.</p>
      <p lang="zh">请更新您的浏览器。</p>
      <p lang="vi">Vui lòng cập nhật trình duyệt của bạn.</p>
      {supportUrl && (
        <p>
          Visit <a href={supportUrl}>{supportUrl}</a> for a list of supported browsers.
        </p>
      )}
    </Window>
  );
}

function StayInFront() {
  const layer = useContext(LayerContext);
  useEffect(() => {
    let timer = clock.setTimeout(raise, 500);
    function raise() {
      if (layer) windowStack.bringToFront(layer);
      timer = clock.setTimeout(raise, 500);
    }
    // Each round puts its new timer into the same variable, so this cancels the one now pending.
    // Without it the rounds would go on after the window is gone.
    return () => clock.clearTimeout(timer);
  }, [layer]);
  return null;
}
