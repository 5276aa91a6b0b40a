const TEXT_SETTINGS =
  'characterspace="1" linespace="32" codepage="utf8" international="usa" font="font_a" width="1" height="1" ' +
  'emphasis="false" underline="false" invert="false" binary="false"';

/** The elements of a label, as WebPRNT printers read them. */
export const labelMarkup = {
  align(position: "center" | "right"): string {
    return `<alignment position="${position}"/>`;
  },

  text(text: string): string {
    return `<text ${TEXT_SETTINGS}>${encode(text)}</text>`;
  },

  qrCode(text: string): string {
    return `<qrcode model="model2" level="level_h" cell="8">${encode(text)}</qrcode>`;
  },

  cut(): string {
    return '<cutpaper feed="true" type="full"/>';
  },
};

/** A line feed is a character of its own here, which plain markup would take for a blank. */
function encode(text: string): string {
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll("\n", "&#10;");
}
