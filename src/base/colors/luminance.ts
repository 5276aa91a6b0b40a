/** How light a colour like "#f80" or "#ff8800" looks, from 0 to 100; null for other texts. Above 70 it takes black text. */
export function luminance(colour: string): number | null {
  if (!/^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i.test(colour)) return null;

  const digits = colour.length === 4 ? colour.slice(1).replace(/./g, "$&$&") : colour.slice(1);
  const [red, green, blue] = [0, 2, 4].map((start) => linearLight(digits.slice(start, start + 2)));
  const y = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return y <= 0.008856 ? y * 903.3 : 116 * Math.cbrt(y) - 16;
}

function linearLight(channel: string): number {
  const value = Number.parseInt(channel, 16) / 255;
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}
