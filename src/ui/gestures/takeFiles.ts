interface FileDrop {
  /** Takes the files; returns false to leave them to what lies around. */
  drop(files: File[], event: DragEvent): unknown;
  /** Whether the element takes files now. */
  accepts?(): boolean;
  /** Files are over the element, or have left it. */
  over?(isOver: boolean): void;
}

/** Lets files be dropped on an element. What takes them keeps them from what lies around it. */
export function takeFiles(element: HTMLElement, { drop, accepts, over }: FileDrop): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const takes = (event: DragEvent) => holdsFiles(event) && !event.defaultPrevented && (accepts?.() ?? true);

  element.addEventListener(
    "dragover",
    (event) => {
      if (!takes(event)) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = "copy";
      over?.(true);
    },
    { signal },
  );
  element.addEventListener(
    "dragleave",
    (event) => {
      if (!element.contains(event.relatedTarget as Node | null)) over?.(false);
    },
    { signal },
  );
  element.addEventListener(
    "drop",
    (event) => {
      over?.(false);
      if (!takes(event)) return;
      if (drop([...(event.dataTransfer?.files ?? [])], event) !== false) event.preventDefault();
    },
    { signal },
  );
  return () => listening.abort();
}

function holdsFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer?.types.includes("Files") ?? false;
}
