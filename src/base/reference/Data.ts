/*
 * Collects the built-in lists and the sampling tables in one object, so that they can be reached
 * by property or by an id known only at run time. Plain lists are cut from comma-separated text by
 * `texts`, countries are turned from a map into rows, and the sampling tables are taken over as
 * they are.
 */
import { countries } from "./countries";
import {
  type CodeLetters,
  codeLetters,
  type DoublePlan,
  doubleSampling,
  qualityLimits,
  type SamplingPlans,
  type SinglePlan,
  singleSampling,
} from "./samplingTables";

/** A row of a built-in list: its text and, where the list has them, its value. */
interface ListItem {
  t: string;
  /**
   * Lists made by `texts` have none, so their text has to serve as the value.
   */
  v?: string;
}
type List = readonly Readonly<ListItem>[];

/** A row of a table that is known by its name only. */
interface TableRow extends Partial<ListItem> {
  /**
   * The index signature requires every named table to fit `TableRow`. Code letters fit through
   * `from`, sampling plans through `letter`.
   */
  from?: number;
  letter?: string;
}

interface ReferenceData {
  readonly clientCategories: List;
  /**
   * The key of the map becomes the value, its content the text: `{ t: "ÅLAND ISLANDS", v: "AX" }`.
   */
  readonly countries: List;
  readonly currencies: List;
  readonly incoterms: List;
  readonly material_colors: List;
  readonly aql_inspectionlevels: List;
  /**
   * "0" and then the nine quality limits. "0" has no column in the sampling tables, so a lookup
   * there gives undefined.
   */
  readonly aql_pct: List;
  /**
   * The row for a lot is the last one whose `from` isn't above its size: 100 pieces fall under 91,
   * where level II gives the letter F.
   */
  readonly aql_codeletters: readonly CodeLetters[];
  /**
   * Letter F at limit "2.5" has size 20 and plan 1: one defect among 20 pieces still passes.
   */
  readonly aql_sampling_single: readonly SamplingPlans<SinglePlan>[];
  /**
   * The same place here reads "0 2 1" with two samples of 13. Where the single plan is 0, it says
   * "single" instead.
   */
  readonly aql_sampling_double: readonly SamplingPlans<DoublePlan>[];
  /** Templates name a built-in list by its id. */
  readonly [listId: string]: readonly Readonly<TableRow>[] | undefined;
}

/** The reference tables. */
export const Data: ReferenceData = {
  clientCategories: [
    { t: "Sourcing Org", v: "sourcing" },
    { t: "Factory", v: "factory" },
    { t: "Supplier", v: "supplier" },
    { t: "Service Provider", v: "service" },
    { t: "Logistics", v: "logistics" },
    { t: "Industrial", v: "industrial" },
  ],
  countries: Object.entries(countries).map(([v, t]) => ({ t, v })),
  currencies: texts(`
    AED, AFN, ALL, AMD, ANG, AOA, ARS, AUD, AWG, AZN, BAM, BBD, BDT, BGN, BHD, BIF, BMD, BND, BOB,
    BRL, BSD, BTN, BWP, BYR, BZD, CAD, CDF, CHF, CLP, CNY, COP, CRC, CUC, CUP, CVE, CZK, DJF, DKK,
    DOP, DZD, EGP, ERN, ETB, EUR, FJD, FKP, GBP, GEL, GHS, GIP, GMD, GNF, GTQ, GYD, HKD, HNL, HRK,
    HTG, HUF, IDR, ILS, INR, IQD, IRR, ISK, JMD, JOD, JPY, KES, KGS, KHR, KMF, KPW, KRW, KWD, KYD,
    KZT, LAK, LBP, LKR, LRD, LSL, LYD, MAD, MDL, MGA, MKD, MMK, MNT, MOP, MRO, MUR, MVR, MWK, MXN,
    MYR, MZN, NAD, NGN, NIO, NOK, NPR, NZD, OMR, PAB, PEN, PGK, PHP, PKR, PLN, PYG, QAR, RON, RSD,
    RUB, RWF, SAR, SBD, SCR, SDG, SEK, SGD, SHP, SLL, SOS, SRD, SSP, STD, SYP, SZL, THB, TJS, TMT,
    TND, TOP, TRY, TTD, TWD, TZS, UAH, UGX, USD, UYU, UZS, VEF, VND, VUV, WST, XAF, XCD, XOF, XPF,
    YER, ZAR, ZMW
  `),
  incoterms: texts("CFR, CIF, CIP, CPT, DAP, DAT, DDP, EXW, FAS, FCA, FOB"),
  material_colors: texts(`
    Black, Blue, Blue Dark, Blue Light, Brown, Brown Dark, Brown Light, Cyan, Cyan Dark, Cyan Light,
    Gold, Green, Green Dark, Green Light, Grey, Grey Dark, Grey Light, Lime, Lime Dark, Lime Light,
    Magenta, Magenta Dark, Magenta Light, Metal, Multi, Nude, Orange, Orange Dark, Orange Light,
    Purple, Purple Dark, Purple Light, Red, Red Dark, Red Light, Silver, Transparent, White, Yellow,
    Yellow Dark, Yellow Light
  `),
  aql_inspectionlevels: texts("I, II, III, S-1, S-2, S-3, S-4"),
  aql_pct: [{ t: "0" }, ...qualityLimits.map((t) => ({ t }))],
  aql_codeletters: codeLetters,
  aql_sampling_single: singleSampling,
  aql_sampling_double: doubleSampling,
};

/**
 * Trimming also removes the line breaks and indentation of the longer lists. An item can't contain
 * a comma, and a trailing comma would add an empty row.
 */
function texts(list: string): ListItem[] {
  return list.split(",").map((text) => ({ t: text.trim() }));
}
