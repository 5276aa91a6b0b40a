/*
 * Turns the problems a printer reports into markup, a text and a line break for each one told, or
 * a fixed sentence when there is none to tell.
 */
import type { PrinterProblem } from "../../platform/sendLabels";

const texts: Readonly<Record<PrinterProblem, string>> = {
  coverOpen: "Cover open",
  offline: "Printer offline",
  compulsionSwitchClosed: "CompulsionSwitchClose",
  etbCommandExecuted: "EtbCommandExecute",
  highTemperatureStop: "HighTemperatureStop",
  nonRecoverableError: "NonRecoverableError",
  autoCutterError: "AutoCutterError",
  blackMarkError: "BlackMarkError",
  paperEnd: "Paper end",
  paperNearEnd: "Paper near end",
};

/** What keeps a printer from printing, as markup. */
export function printerMessage(problems: readonly PrinterProblem[]): string {
  // The warning adds nothing once the paper is out: ["paperNearEnd", "paperEnd"] gives just "Paper
  // end<br>".
  const told = problems.filter((problem) => problem !== "paperNearEnd" || !problems.includes("paperEnd"));
  if (told.length === 0) return "The label was not printed.";
  return told.map((problem) => `${texts[problem]}<br>`).join("");
}
