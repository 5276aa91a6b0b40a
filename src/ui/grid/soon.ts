import { clock } from "../../base/dates/clock";

/** In milliseconds. */
const DELAY = 50;

/**
 * For what all rows have a part in, such as their sums: runs at once the first time, then a moment after each change.
 * It must not stand between a key press and its character.
 */
export function soon(): (run: () => void) => void {
  let isFirst = true;
  return (run) => {
    if (isFirst) run();
    else clock.setTimeout(run, DELAY);
    isFirst = false;
  };
}
