import { clock } from "../../base/dates/clock";

/** Phones send the click some time after the release, in milliseconds. */
const LATEST_CLICK = 400;

/** The release that ends a drag or a long press is no click, though the browser sends one. Call it at the release. */
export function swallowClick(): void {
  const end = new AbortController();
  const stop = () => end.abort();
  const options = { capture: true, signal: end.signal };
  const swallow = (event: Event) => {
    event.stopPropagation();
    event.preventDefault();
    stop();
  };
  addEventListener("click", swallow, options);
  // What comes next has a click of its own.
  addEventListener("pointerdown", stop, options);
  addEventListener("keydown", stop, options);
  clock.setTimeout(stop, LATEST_CLICK);
}
