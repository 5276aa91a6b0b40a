import { useEffect, useState } from "react";
import { raise } from "../../base/events/raise";
import { Guard } from "../../ui/screens/Guard";
import type { EmbeddedComponent, EmbeddedComponents } from "./EmbeddedLayer";
import { ZaduVoz } from "./ZaduVoz";

interface EmbeddedHostProps<Name extends keyof EmbeddedComponents> {
  /** The name under which the embedded layer exports it. */
  componentName: Name;
  /** What the component takes, callbacks included. */
  props?: EmbeddedComponents[Name];
}

/** Shows a component of the embedded layer within a screen of the main one. */
export function EmbeddedHost<Name extends keyof EmbeddedComponents>({
  componentName,
  props,
}: EmbeddedHostProps<Name>) {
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
