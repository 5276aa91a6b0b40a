import { clamp } from "../../base/numbers/clamp";

export interface Size {
  width: number;
  height: number;
}

export interface Box extends Size {
  left: number;
  top: number;
}

export interface Placement {
  left: number;
  top: number;
  /** What can be shown at this place; the rest scrolls. */
  maxHeight: number;
}

/** Free space at the edges of the page. */
const MARGIN = 4;

/**
 * Places something at a target. "tl-bl?" means: its top left corner at the target's bottom left one. Corners are
 * written with t, b, l, r and c. With a question mark it changes sides and slides to stay on the page, beside the target
 * or over it where it must. What has to leave the target in sight is cut instead.
 */
export function align(size: Size, target: Box, page: Size, code = "tl-bl?", keepsClear = false): Placement {
  const [own, at] = code.replace("?", "").split("-").map(corner);
  const across = { length: size.width, from: target.left, extent: target.width, room: page.width };
  const down = { length: size.height, from: target.top, extent: target.height, room: page.height };
  if (!code.endsWith("?")) {
    const place = ({ length, from, extent }: Axis, i: 0 | 1) => from + at[i] * extent - own[i] * length;
    return { left: place(across, 0), top: place(down, 1), maxHeight: size.height };
  }
  const [left] = placeAlong(across, own[0], at[0], false);
  const [top, maxHeight] = placeAlong(down, own[1], at[1], keepsClear);
  const shown = Math.min(size.height, maxHeight);
  const coversTarget =
    isBeside(own[1], at[1]) && top < target.top + target.height && top + shown > target.top;
  return { left: coversTarget ? (placeBeside(across) ?? left) : left, top, maxHeight };
}

interface Axis {
  length: number;
  from: number;
  extent: number;
  room: number;
}

/** 0 is left or top, 1 is right or bottom. */
function corner(letters: string): [x: number, y: number] {
  const side = (first: string, last: string) =>
    letters.includes(first) ? 0 : letters.includes(last) ? 1 : 0.5;
  return [side("l", "r"), side("t", "b")];
}

function placeAlong(
  { length, from, extent, room }: Axis,
  own: number,
  at: number,
  keepsClear: boolean,
): [number, number] {
  const whole = room - 2 * MARGIN;
  if (!isBeside(own, at)) return [slide(from + at * extent - own * length, length, room), whole];

  const before = from - MARGIN;
  const after = room - from - extent - MARGIN;
  const [wanted, other] = own ? [before, after] : [after, before];
  const stays = length <= wanted || (length > other && wanted >= other);
  const goesBefore = stays === Boolean(own);
  const available = keepsClear ? Math.max(0, goesBefore ? before : after) : whole;
  const shown = Math.min(length, available);
  return [slide(goesBefore ? from - shown : from + extent, shown, room), available];
}

function isBeside(own: number, at: number): boolean {
  return own !== 0.5 && own + at === 1;
}

/** A second press on the target must not hit what the first one has opened. */
function placeBeside({ length, from, extent, room }: Axis): number | undefined {
  if (from - length >= MARGIN) return from - length;
  return from + extent + length <= room - MARGIN ? from + extent : undefined;
}

function slide(start: number, length: number, room: number): number {
  return clamp(start, MARGIN, room - MARGIN - length);
}
