/** In milliseconds. */
const SHORTEST = 230_000;
/** In bytes a millisecond: a line that sends less counts as dead. */
const SLOWEST = 16;

/** How long so many bytes may be on their way, in milliseconds: films take their time on a poor line. */
export function timeToSend(bytes: number): number {
  return SHORTEST + bytes / SLOWEST;
}
