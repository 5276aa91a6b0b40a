/** Absolutely placed children take no room: makes the box as high as they reach. For the `ref` of the box. */
export function growWithContent(box: HTMLElement | null): (() => void) | undefined {
  if (!box) return;
  const grow = () => {
    const ends = Array.from(box.children, (child) => {
      const { offsetTop, offsetHeight } = child as HTMLElement;
      return offsetTop + offsetHeight;
    });
    box.style.height = `${Math.max(0, ...ends)}px`;
  };
  const sizes = new ResizeObserver(grow);
  const follow = () => {
    for (const child of box.children) sizes.observe(child);
    grow();
  };
  const comings = new MutationObserver(follow);
  comings.observe(box, { childList: true });
  follow();
  return () => {
    sizes.disconnect();
    comings.disconnect();
  };
}
