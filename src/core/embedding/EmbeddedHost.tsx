import { useEffect, useState } from "react";
import { raise } from "../../base/events/raise";
import { Guard } from "../../ui/screens/Guard";
import type { EmbeddedComponent } from "./EmbeddedLayer";
import { ZaduVoz } from "./ZaduVoz";

interface EmbeddedHostProps {
  /** The name under which the embedded layer exports it. */
  componentName: string;
  /** What the component takes, callbacks included. */
  props?: Record<string, unknown>;
}

/** Shows a component of the embedded layer within a screen of the main one. */
export function EmbeddedHost({ componentName, props }: EmbeddedHostProps) {
  const [Embedded, show] = useState<EmbeddedComponent>();

  useEffect(() => {
    let gone = false;
    const mount = async () => {
      const component = await ZaduVoz.getComponent(componentName);
      if (gone) return;
      show(() => component);
      if (!component) raise({ msg: `Component ${componentName} not found`, sourceClass: "EmbeddedHost" });
    };
    void mount();
    return () => {
      gone = true;
    };
  }, [componentName]);

  if (!Embedded) return null;
  return (
    <Guard name={componentName}>
      <Embedded {...props} />
    </Guard>
  );
}
