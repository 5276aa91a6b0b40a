const TIME_OUT = 15_000;

/** Each is a bit of one byte of the printer's status. */
const problemBits = {
  coverOpen: [2, 0x20],
  offline: [2, 0x08],
  compulsionSwitchClosed: [2, 0x04],
  etbCommandExecuted: [2, 0x02],
  highTemperatureStop: [3, 0x40],
  nonRecoverableError: [3, 0x20],
  autoCutterError: [3, 0x08],
  blackMarkError: [4, 0x08],
  paperEnd: [5, 0x08],
  paperNearEnd: [5, 0x04],
} as const;
export type PrinterProblem = keyof typeof problemBits;

export interface PrinterAnswer {
  isPrinted: boolean;
  problems: readonly PrinterProblem[];
}

/** The printer has refused the request, or can't be reached: its message is empty then. */
export class PrinterError extends Error {}

/** Sends the markup of labels to a WebPRNT printer in the local network. */
export async function sendLabels(printer: string, markup: string): Promise<PrinterAnswer> {
  const address = `${printer.startsWith("http") ? "" : "https://"}${printer}/StarWebPRNT/SendMessage`;
  const answer = await fetch(address, {
    method: "POST",
    headers: { "content-type": "text/xml; charset=UTF-8" },
    body: wrap(markup),
    signal: AbortSignal.timeout(TIME_OUT),
  }).catch(() => {
    throw new PrinterError();
  });
  const text = await answer.text().catch(() => "");
  if (!answer.ok) throw new PrinterError(text);
  return readAnswer(text);
}

/** The request travels as text within an envelope. */
function wrap(markup: string): string {
  const request = `<root papertype="normal">${markup}</root>`;
  const encoded = request.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
  return `<StarWebPrint xmlns="http://www.star-m.jp"><Request>${encoded}</Request></StarWebPrint>`;
}

function readAnswer(text: string): PrinterAnswer {
  const markup = text.replaceAll("&lt;", "<").replaceAll("&gt;", ">");
  const read = (name: string) => new RegExp(`<${name}>([^<]*)</${name}>`).exec(markup)?.[1].trim() ?? "";
  const status = read("status");
  const problems = (Object.keys(problemBits) as PrinterProblem[]).filter((problem) => {
    const [byte, bit] = problemBits[problem];
    return Number.parseInt(status.slice(2 * byte, 2 * byte + 2), 16) & bit;
  });
  return { isPrinted: read("success") === "true", problems };
}
