/*
 * Draws a chevron, completing the glyph's code with the direction: "up" gives `chevron-up`.
 */
import { Glyph } from "../../ui/Glyph";

export type Direction = "up" | "right" | "down" | "left";

export function DirectionIcon({ direction }: { direction: Direction }) {
  return <Glyph code={`chevron-${direction}`} />;
}
