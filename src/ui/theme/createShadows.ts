/*
 * Makes MUI's list of box shadows, whose index is the elevation, from a table with one row for
 * each elevation above zero. Each row has three layers, which are matched by position with the
 * three opacities and drawn in the ink that the caller passes as bare channels.
 */
import type { Shadows } from "@mui/material/styles";

/** y, blur and spread in px. */
type Layer = readonly [y: number, blur: number, spread: number];
type Level = readonly [umbra: Layer, penumbra: Layer, ambient: Layer];

/**
 * In the order of a level's layers: umbra, penumbra, ambient.
 */
const opacities = [0.2, 0.14, 0.12];

/** One shadow for each elevation, drawn by three layers of the given ink ("25, 36, 52"). */
export function createShadows(ink: string): Shadows {
  const shadow = (level: Level) =>
    level
      .map(([y, blur, spread], i) => `0px ${y}px ${blur}px ${spread}px rgba(${ink}, ${opacities[i]})`)
      .join(",");
  // "none" stands for elevation 0 and moves the rows up by one, so the eighth row is shadows[8].
  // The cast hides the number of rows from the compiler: there must be 24, as MUI's type has 25
  // entries.
  return ["none", ...levels.map(shadow)] as Shadows;
}

// biome-ignore format: a table
const levels: Level[] = [
  [[2, 1, -1], [1, 1, 0], [1, 3, 0]],
  [[3, 1, -2], [2, 2, 0], [1, 5, 0]],
  [[3, 3, -2], [3, 4, 0], [1, 8, 0]],
  [[2, 4, -1], [4, 5, 0], [1, 10, 0]],
  [[3, 5, -1], [5, 8, 0], [1, 14, 0]],
  [[3, 5, -1], [6, 10, 0], [1, 18, 0]],
  [[4, 5, -2], [7, 10, 1], [2, 16, 1]],
  [[5, 5, -3], [8, 10, 1], [3, 14, 2]],
  [[5, 6, -3], [9, 12, 1], [3, 16, 2]],
  [[6, 6, -3], [10, 14, 1], [4, 18, 3]],
  [[6, 7, -4], [11, 15, 1], [4, 20, 3]],
  [[7, 8, -4], [12, 17, 2], [5, 22, 4]],
  [[7, 8, -4], [13, 19, 2], [5, 24, 4]],
  [[7, 9, -4], [14, 21, 2], [5, 26, 4]],
  [[8, 9, -5], [15, 22, 2], [6, 28, 5]],
  [[8, 10, -5], [16, 24, 2], [6, 30, 5]],
  [[8, 11, -5], [17, 26, 2], [6, 32, 5]],
  [[9, 11, -5], [18, 28, 2], [7, 34, 6]],
  [[9, 12, -6], [19, 29, 2], [7, 36, 6]],
  [[10, 13, -6], [20, 31, 3], [8, 38, 7]],
  [[10, 13, -6], [21, 33, 3], [8, 40, 7]],
  [[10, 14, -6], [22, 35, 3], [8, 42, 7]],
  [[11, 14, -7], [23, 36, 3], [9, 44, 8]],
  [[11, 15, -7], [24, 38, 3], [9, 46, 8]],
];
