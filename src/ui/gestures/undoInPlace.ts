/**
 * Keeps undoing and redoing in what has the focus. Where nothing is left to undo there, browsers go on with what was typed last
 * in another field, and lead there: only who is nowhere in the page means that.
 */
export function undoInPlace(): void {
  const keepHere = (event: InputEvent) => {
    const { activeElement, body } = document;
    const isElsewhere = activeElement !== body && activeElement !== event.target;
    if (isElsewhere && event.inputType.startsWith("history")) event.preventDefault();
  };
  document.addEventListener("beforeinput", keepHere, { capture: true });
}
