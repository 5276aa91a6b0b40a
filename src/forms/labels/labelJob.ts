import { labelMarkup } from "../../platform/labelMarkup";
import { pagesToPrint } from "./pagesToPrint";

const LINE_LENGTH = 29;
const { align, text, qrCode, cut } = labelMarkup;

export interface LabelJob {
  /** Printed above the code; null for none. */
  content: string | null;
  /** The address that the code holds. */
  link: string;
  /** 0: one label without a page number. */
  pagesTotal: number;
  /** As typed, such as "1-3,5"; empty for all. */
  pages: string;
  copies: number;
}

/** The markup of all labels of a job, each cut off after printing. */
export function labelJob({ content, link, pagesTotal, pages, copies }: LabelJob): string {
  const base = (content === null ? "" : textBlock(content)) + align("center") + qrCode(link);
  const labels =
    pagesTotal > 0
      ? pagesToPrint(pages, pagesTotal).map((page) => base + pageNumber(`${page}/${pagesTotal}`) + cut())
      : [base + cut()];
  return labels.join("").repeat(Math.max(1, copies));
}

function pageNumber(number: string): string {
  return text("\n") + align("right") + textBlock(number);
}

/** Long lines are broken, since the printer would cut them off. */
function textBlock(content: string): string {
  const lines = content.split(/\r?\n/).map((line) => {
    const pieces = line.match(new RegExp(`.{1,${LINE_LENGTH}}`, "gu")) ?? [];
    return pieces.map((piece) => text(" ") + text(piece) + text(" ")).join(text("\n")) + text("\n");
  });
  return align("center") + lines.join("") + text("\n");
}
