/*
 * Draws the element that the map lives in and ties a view's life to it and the license key.
 */
import { useEffect, useRef } from "react";
import { view } from "../../ui/screens";
import { RemoteFormsMapController } from "./RemoteFormsMapController";
import "./map.css";

export default view(
  RemoteFormsMapController,
  ({ panel, inputs: { licenseKey } }: RemoteFormsMapController) => (
    <Panel panel={panel} licenseKey={licenseKey} />
  ),
);

function Panel({ panel, licenseKey }: Pick<RemoteFormsMapController, "panel"> & { licenseKey?: string }) {
  const element = useRef<HTMLElement>(null);
  // The function that `show` returns is the cleanup: a new key ends one view before the next
  // starts.
  useEffect(() => {
    if (element.current && licenseKey) return panel.show(element.current, licenseKey);
  }, [panel, licenseKey]);
  return <section ref={element} className="remoteforms-map" aria-label="Map" />;
}
