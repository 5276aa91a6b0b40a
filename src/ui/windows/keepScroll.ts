/** Notes how far everything around an element is scrolled. Answers the function that puts it back. */
export function keepScroll(element: Element): () => void {
  const offsets: [Element, number, number][] = [];
  for (let around = element.parentElement; around; around = around.parentElement)
    if (around.scrollHeight > around.clientHeight || around.scrollWidth > around.clientWidth)
      offsets.push([around, around.scrollLeft, around.scrollTop]);
  return () => {
    for (const [around, left, top] of offsets) around.scrollTo({ left, top, behavior: "instant" });
  };
}
