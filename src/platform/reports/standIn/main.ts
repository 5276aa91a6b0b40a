import type { ClientGlobals } from "../ReportClient";
import { FiguresReport, models } from "./FiguresReport";

// The script that stands in for the report service's client. It shows the figures of Vexo's own server.

const reports = new WeakMap<HTMLElement, FiguresReport>();

Object.assign(globalThis, {
  "powerbi-client": { models },
  powerbi: {
    embed(element, configuration) {
      const report = new FiguresReport(element, configuration);
      reports.set(element, report);
      return report;
    },
    get(element) {
      const report = reports.get(element);
      if (!report) throw new Error("No report is embedded in this element.");
      return report;
    },
    reset(element) {
      reports.delete(element);
      element.replaceChildren();
    },
  },
} satisfies ClientGlobals);
