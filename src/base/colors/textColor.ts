import { luminance } from "./luminance";

/** Black or white, whichever can be read on a background. No background is white; a colour that isn't one, dark. */
export function textColor(background: string | null | undefined): "#000" | "#FFF" {
  return (luminance(background || "#FFF") ?? 0) > 70 ? "#000" : "#FFF";
}
