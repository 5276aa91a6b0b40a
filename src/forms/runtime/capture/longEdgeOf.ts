import { Config } from "../../../core/settings/Config";
import type { Settings } from "../../../ui/Component";

/** How long the longer side of a field's photos may be, in pixels. */
export function longEdgeOf(settings: Readonly<Settings> = {}): number {
  return Number(settings.longEdge) || Config.photoLongEdge;
}
