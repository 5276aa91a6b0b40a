import { createContext, type RefObject, useContext, useLayoutEffect, useRef, useState } from "react";
import { Layer, type LayerSettings } from "./Layer";
import { windowStack } from "./WindowStack";

/** The layer that a component is drawn in; none on the page itself. */
export const LayerContext = createContext<Layer | undefined>(undefined);

/** Puts what a component draws on the window stack as long as it is open. The ref is for its topmost element. */
export function useLayer(
  settings: LayerSettings,
  open = true,
): { layer: Layer; ref: RefObject<HTMLDivElement | null> } {
  const owner = useContext(LayerContext);
  const [layer] = useState(() => new Layer(settings, owner));
  const ref = useRef<HTMLDivElement>(null);
  layer.settings = settings;

  useLayoutEffect(() => {
    if (!open) return;
    layer.element = ref.current ?? undefined;
    windowStack.open(layer);
    return () => windowStack.remove(layer);
  }, [layer, open]);

  return { layer, ref };
}
