/** The element that scrolls what an element lies in; the page itself when no other does. */
export function scrollerAround(element: Element): Element {
  const page = document.scrollingElement ?? document.documentElement;
  for (let around = element.parentElement; around && around !== page; around = around.parentElement) {
    if (around !== document.body && /auto|scroll/.test(getComputedStyle(around).overflowY)) return around;
  }
  return page;
}

/** How far below the start of what the scroller scrolls an element lies. */
export function offsetIn(scroller: Element, element: Element): number {
  const top = isPage(scroller) ? 0 : scroller.getBoundingClientRect().top + scroller.clientTop;
  return Math.round(element.getBoundingClientRect().top - top + scroller.scrollTop);
}

export function isPage(scroller: Element | null): boolean {
  return scroller === document.scrollingElement;
}
