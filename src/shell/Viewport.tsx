import Typography from "@mui/material/Typography";
import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { BrandLogo } from "../core/settings/BrandLogo";
import { Info } from "../core/settings/Info";
import { Button } from "../ui/buttons/Button";
import { Screen } from "../ui/screens";
import { Mask } from "../ui/windows/Mask";
import { UnsupportedBrowser } from "./UnsupportedBrowser";
import type { ViewportController } from "./ViewportController";
import "./viewport.css";

/** Fills the page with one screen, or with the logo where Vexo can't run. */
export const Viewport = observer(({ viewport }: { viewport: ViewportController }) => {
  useEffect(() => void viewport.init(), [viewport]);

  if (!Info.compatible || Info.redirect)
    return (
      <main className="vexo-viewport centred">
        <BrandLogo width={200} height={53} />
        {!Info.redirect && <UnsupportedBrowser />}
      </main>
    );

  const { content, hasFailed, mask } = viewport;
  const environment = viewport.model.currentUser.environment || "Production";
  return (
    <main className="vexo-viewport" data-environment={environment === "Production" ? undefined : environment}>
      {hasFailed && <StartFailure />}
      {content && (
        <Screen
          key={content.id}
          alias={content.alias}
          inputs={content.inputs}
          parent={viewport.stage}
          onError={viewport.contentFailed}
        />
      )}
      <Mask text={mask.text} overWindows={mask.overWindows} />
    </main>
  );
});

function StartFailure() {
  return (
    <div className="start-failure">
      <Typography variant="h3" component="h1">
        Vexo could not start
      </Typography>
      <Typography>
        Something that it needs could not be loaded. Nothing that is kept on this device is lost.
      </Typography>
      <Button look="primary" onClick={() => location.reload()}>
        Try Again
      </Button>
    </div>
  );
}
