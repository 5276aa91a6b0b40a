/** The dark squares of a QR code, as the path of an image with this many squares to each side. */
export interface QRCodeImage {
  text: string;
  path: string;
  size: number;
}

/** Works out the QR code of a text, with the library that the first one loads. Fails for a text that is too long. */
export async function encodeQRCode(text: string): Promise<QRCodeImage> {
  const { encode } = await import("uqr");
  const { data, size } = encode(text, { border: 2 });
  const path = data.flatMap((line, y) => line.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : "")));
  return { text, path: path.join(""), size };
}
