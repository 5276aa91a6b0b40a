import { useEffect, useState } from "react";
import type { Size } from "../base/numbers/scale";
import { isPage, scrollerAround } from "./gestures/scrollerAround";

interface Options {
  /** The element is drawn until the browser has reported where it lies. */
  isNearAtFirst: boolean;
  /** The element is drawn wherever it lies. */
  isWanted?: boolean;
}

/** Where an element was last found. The size is the one that it had when it left the view. */
type Nearness = { isNear: true; size?: undefined } | { isNear: false; size: Size };

type Listener = (entry: IntersectionObserverEntry) => void;

/** Siblings share one observer. */
const observers = new WeakMap<Element, IntersectionObserver>();
const listeners = new WeakMap<Element, Listener>();

/**
 * For what is drawn only near the view, and as a placeholder elsewhere. What holds the focus, or lies behind a window
 * or on a card that isn't shown, stays drawn.
 * @param elementOf returns the drawn element or its placeholder, whichever is there
 */
export function useNearView(elementOf: () => Element | null | undefined, options: Options) {
  const [nearness, setNearness] = useState<Nearness>();
  const isNear = nearness?.isNear ?? options.isNearAtFirst;

  // No list of dependencies: the element can be another one after any render.
  useEffect(() => {
    const element = elementOf();
    if (!element?.parentElement) return;
    const observer = observerIn(element.parentElement);
    listeners.set(element, ({ isIntersecting, boundingClientRect: { width, height } }) => {
      if (isIntersecting === isNear) return;
      if (isIntersecting) setNearness({ isNear: true });
      else if (!mustStay(element)) setNearness({ isNear: false, size: { width, height } });
    });
    observer.observe(element);
    return () => observer.unobserve(element);
  });
  return { isDrawn: isNear || Boolean(options.isWanted), size: nearness?.size };
}

function mustStay(element: Element): boolean {
  return element.contains(document.activeElement) || element.closest("[inert]") !== null;
}

function observerIn(parent: Element): IntersectionObserver {
  const known = observers.get(parent);
  if (known) return known;
  const scroller = scrollerAround(parent.firstElementChild ?? parent);
  const observer = new IntersectionObserver(
    (entries) => {
      for (const entry of entries) listeners.get(entry.target)?.(entry);
    },
    { root: isPage(scroller) ? document : scroller, rootMargin: "50%" },
  );
  observers.set(parent, observer);
  return observer;
}
