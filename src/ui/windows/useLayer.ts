import { createContext, type RefObject, useContext, useLayoutEffect, useRef, useState } from "react";
import { Layer, type LayerSettings } from "./Layer";
import { windowStack } from "./WindowStack";

/** The layer that a component is drawn in; none on the page itself. */
export const LayerContext = createContext<Layer | undefined>(undefined);

/** Puts what a component draws on the window stack as long as it is drawn. The ref is for its topmost element. */
export function useLayer(settings: LayerSettings): { layer: Layer; ref: RefObject<HTMLDivElement | null> } {
  const around = useContext(LayerContext);
  const { opener } = settings;
  const [layer] = useState(
    () => new Layer(settings, around ?? (opener ? windowStack.layerOf(opener) : undefined)),
  );
  const ref = useRef<HTMLDivElement>(null);
  layer.settings = settings;

  useLayoutEffect(() => {
    layer.element = ref.current ?? undefined;
    windowStack.open(layer);
    return () => windowStack.remove(layer);
  }, [layer]);

  return { layer, ref };
}
