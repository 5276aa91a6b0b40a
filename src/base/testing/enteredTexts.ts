import type { PageComponent } from "../templates/PageComponent";

/**
 * What each kind of field makes of a text, whichever way it gets there. Numbers are written with a point here; whoever
 * writes a comma enters them with that.
 */
export const enteredTexts: readonly [field: PageComponent, text: string, stored: unknown][] = [
  [{ xtype: "numberfield" }, "1234.56", 1234.56],
  [{ xtype: "numberfield", decimalPrecision: 3 }, "1.234", 1.234],
  [{ xtype: "numberfield", decimalPrecision: 0 }, "2.6", 3],
  [{ xtype: "textfield" }, "Lot 1.5", "Lot 1.5"],
  [{ xtype: "datefield" }, "04 Mar 2026", "2026-03-04"],
  [{ xtype: "datefield", format: "d/m/Y" }, "03/04/2026", "2026-04-03"],
  [{ xtype: "timefield" }, "9:30", "09:30"],
  [{ xtype: "combo" }, "2.50 m", "2.50 m"],
];
