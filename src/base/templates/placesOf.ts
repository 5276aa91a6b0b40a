interface NumberSettings {
  xtype: string;
  allowDecimals?: unknown;
  decimalPrecision?: unknown;
}

/** As many decimals as the fields of the type keep, unless the template says so. */
export function placesOf({ xtype, allowDecimals, decimalPrecision }: NumberSettings): number {
  if (allowDecimals === false) return 0;
  const usual = ["numberfield", "numbercol"].includes(xtype) ? 2 : 12;
  return Number(decimalPrecision ?? usual);
}
