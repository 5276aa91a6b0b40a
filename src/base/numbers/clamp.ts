/** The value, kept between two limits. Where they cross, the least holds. */
export function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}
