/** A pause up to half as long again, or half as short: browsers that lost a server together don't return together. */
export function uneven(milliseconds: number): number {
  return milliseconds * (0.5 + Math.random());
}
