/** The names of the lists that every template can offer, by their ids. */
export const builtInLists: Readonly<Record<string, string>> = {
  aql_inspectionlevels: "AQL Inspection Levels (ISO 2859)",
  aql_pct: "AQL Limits in % (ISO 2859)",
  countries: "Countries (ISO 3166)",
  currencies: "Currencies (ISO 4217)",
  incoterms: "Incoterms (2010)",
  material_colors: "Chemical Testing Material Colors (ISO/NP 21061:2019(E), CADS)",
};
