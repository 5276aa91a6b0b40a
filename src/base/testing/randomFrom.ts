/** A whole number from 0 on, below the one that is given; always 0 where there is none. */
export type Random = (below: number) => number;

/** Numbers that look random, and are the same each time for a seed: what fails can be tried again. */
export function randomFrom(seed: number): Random {
  let state = seed;
  return (below) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % Math.max(1, below);
  };
}
