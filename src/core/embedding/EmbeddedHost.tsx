import { useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { raise } from "../../base/events/raise";
import { Guard } from "../../ui/screens/Guard";
import { useMissingCode } from "../../ui/screens/useMissingCode";
import type { EmbeddedComponent, EmbeddedComponents } from "./EmbeddedLayer";
import { ZaduVoz } from "./ZaduVoz";

interface EmbeddedHostProps<Name extends keyof EmbeddedComponents> {
  /** The name under which the embedded layer exports it. */
  componentName: Name;
  /** What the component takes, callbacks included. */
  props?: EmbeddedComponents[Name];
  /** The component can't be loaded or drawn. It has been reported. */
  onError?: () => void;
}

/** Shows a component of the embedded layer within a screen of the main one. */
export function EmbeddedHost<Name extends keyof EmbeddedComponents>({
  componentName,
  props,
  onError,
}: EmbeddedHostProps<Name>) {
  const [Embedded, show] = useState<EmbeddedComponent>();
  const [isMissing, setMissing] = useMissingCode();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another "onError" doesn't load it again
  useEffect(() => {
    if (isMissing) return;
    let gone = false;
    const mount = async () => {
      const component = await ZaduVoz.getComponent(componentName).catch((error) => {
        if (onError) onError();
        else if (!ZaduVoz.isMissing && !gone) setMissing(true);
        throw error;
      });
      if (gone) return;
      flushSync(() => show(() => component)); // no key comes in between
      if (!component) raise({ msg: `Component ${componentName} not found`, sourceClass: "EmbeddedHost" });
    };
    void mount();
    return () => {
      gone = true;
    };
  }, [componentName, isMissing]);

  if (!Embedded) return null;
  return (
    <Guard name={componentName} onError={onError}>
      <Embedded {...props} />
    </Guard>
  );
}
