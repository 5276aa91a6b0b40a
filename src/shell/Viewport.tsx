/*
 * Draws the state of the viewport controller as the whole page. Mounting starts the controller;
 * after that the observer draws again when the content, failure, mask or model it has read
 * changes. Where Vexo can't run, the logo takes the place of all this, with a window that
 * StayInFront keeps on top. A drawn Screen reports back to the controller through contentDrawn and
 * contentFailed.
 */
import { observer } from "mobx-react-lite";
import { useContext, useEffect } from "react";
import { clock } from "../base/dates/clock";
import { BrandLogo } from "../core/settings/BrandLogo";
import { deployment } from "../core/settings/deployment";
import { Info } from "../core/settings/Info";
import { Screen } from "../ui/screens";
import { Mask } from "../ui/windows/Mask";
import { LayerContext } from "../ui/windows/useLayer";
import { Window } from "../ui/windows/Window";
import { windowStack } from "../ui/windows/WindowStack";
import { StartFailure } from "./StartFailure";
import type { ViewportController } from "./ViewportController";
import "./viewport.css";

/** Fills the page with one screen, or with the logo where Vexo can't run. */
export const Viewport = observer(({ viewport }: { viewport: ViewportController }) => {
  // Stands above the early return because hooks must run in the same order at each drawing, so
  // init is called also where only the logo is shown. An effect may return only a cleanup
  // function, hence void for the promise.
  useEffect(() => void viewport.init(), [viewport]);

  // With a redirect the logo stands alone. Otherwise an insecure page is told about its address
  // before its browser is blamed.
  if (!Info.compatible || Info.redirect)
    return (
      <main className="vexo-viewport centred">
        <BrandLogo width={200} height={53} />
        {!Info.redirect && (Info.secure ? <UnsupportedBrowser /> : <InsecureAddress />)}
      </main>
    );

  const { content, hasFailed, mask, maskText } = viewport;
  // An empty environment counts as Production, which gets no attribute; any other name is written
  // into it as it is.
  const environment = viewport.model.currentUser.environment || "Production";
  // The key makes React build a new Screen for each new content.id, even under the same alias, so
  // no state passes from one document to the next.
  return (
    <main className="vexo-viewport" data-environment={environment === "Production" ? undefined : environment}>
      {hasFailed && <StartFailure />}
      {content && (
        <Screen
          key={content.id}
          alias={content.alias}
          inputs={content.inputs}
          parent={viewport.stage}
          onDrawn={viewport.contentDrawn}
          onError={viewport.contentFailed}
        />
      )}
      <Mask text={maskText} overWindows={mask.overWindows} />
    </main>
  );
});

/** Says in several languages that the browser must be updated. Nothing may cover it. */
function UnsupportedBrowser() {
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

/** Browsers withhold much of what Vexo needs from pages that come by http, but for those of their own machine. */
function InsecureAddress() {
  return (
    <Window title="Vexo needs https" width={420}>
      <StayInFront />
      <p lang="en">Please open Vexo at an address that begins with https://.</p>
      <p lang="de">Bitte öffnen Sie Vexo unter einer Adresse, die mit https:// beginnt.</p>
      <p lang="fr">Veuillez ouvrir Vexo à une adresse qui commence par https://.</p>
      <p lang="es">Por favor abra Vexo en una dirección que empiece por https://.</p>
      <p lang="zh">请使用以 https:// 开头的地址打开 Vexo。</p>
      <p lang="vi">Vui lòng mở Vexo bằng địa chỉ bắt đầu bằng https://.</p>
    </Window>
  );
}

function StayInFront() {
  const layer = useContext(LayerContext);
  useEffect(() => {
    let timer = clock.setTimeout(raise, 500);
    function raise() {
      if (layer) windowStack.bringToFront(layer);
      // Set anew after each round, also when there is no layer to raise. The cleanup below reads
      // the variable late and so cancels the latest timer.
      timer = clock.setTimeout(raise, 500);
    }
    return () => clock.clearTimeout(timer);
  }, [layer]);
  return null;
}
