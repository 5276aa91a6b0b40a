interface BandSettings {
  dataCols: number;
  posWidth: number;
  valWidth: number;
  /** 0 while it isn't known. */
  room: number;
}

/** How many bands the columns need, and how many of them each shows; the last one may show fewer. */
export function layOutBands({ dataCols, posWidth, valWidth, room }: BandSettings) {
  const fitting = room > 0 ? Math.max(1, Math.floor((room - posWidth) / valWidth)) : Math.max(1, dataCols);
  const bands = Math.max(1, Math.ceil(dataCols / fitting));
  const perBand = Math.ceil(dataCols / bands);
  return { bands, perBand, dataCols };
}
