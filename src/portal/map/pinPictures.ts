import type { PinOptions } from "../../platform/map/MapControl";

export interface BadgeColors {
  fill: string;
  border: string;
  font: string;
}

/** A rounded box with a number, centered on its place. It is drawn in thirds of a pixel, whatever its size. */
export function badge(
  count: number,
  width: number,
  height: number,
  { fill, border, font }: BadgeColors,
): PinOptions {
  const scale = height / 24;
  const icon = `${svg(width, height, 3 * width, 3 * height)}
    <rect width="100%" height="100%" rx="20" fill="${fill}" stroke="${border}" stroke-width="5"/>
    <text x="50%" y="${53 * scale}" text-anchor="middle" font-size="${50 * scale}" fill="${font}"
      font-family="'Helvetica Neue', Helvetica, Arial, sans-serif">{text}</text></svg>`;
  return { icon, text: String(count), anchor: { x: width / 2, y: height / 2 } };
}

/** A drop that stands with its tip on its place. */
export function marker(size: number, color: string, innerColor: string): PinOptions {
  const icon = `${svg(size, size, 512, 519)}
    <radialGradient id="shadow">
      <stop stop-color="#4d4d4d"/><stop offset="1" stop-color="#4d4d4d" stop-opacity="0"/>
    </radialGradient>
    <ellipse cx="256" cy="508.39" rx="58.22" ry="11.56" fill="url(#shadow)"/>
    <path d="M96 160a160 160 0 0 1 320 0c0 160-160 352-160 352S96 320 96 160z" fill="${color}"/>
    <circle cx="256" cy="160" r="98" fill="${innerColor}"/></svg>`;
  return { icon, text: "", anchor: { x: size / 2, y: size } };
}

function svg(width: number, height: number, boxWidth: number, boxHeight: number): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${boxWidth} ${boxHeight}">`;
}
