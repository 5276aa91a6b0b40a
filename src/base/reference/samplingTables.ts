/** The sample size code letters for lots from this size on, by inspection level. */
export interface CodeLetters {
  from: number;
  I: string;
  II: string;
  III: string;
  "S-1": string;
  "S-2": string;
  "S-3": string;
  "S-4": string;
}

/**
 * The sampling plans of a code letter by acceptable quality limit.
 * ">" sends to the first plan below in the same column, "<" to the first above.
 */
export type SamplingPlans<Plan> = { letter: string; size: number | null } & Record<QualityLimit, Plan>;
/** An acceptance number; a lot with one more defect is rejected. */
export type SinglePlan = number | ">" | "<";
/** The first sample's acceptance and rejection numbers and the second's acceptance number. */
export type DoublePlan = string;

type QualityLimit = (typeof qualityLimits)[number];

export const qualityLimits = ["0.25", "0.4", "0.65", "1.0", "1.5", "2.5", "4.0", "6.5", "10"] as const;

/** ISO 2859-1, table 1. */
export const codeLetters: readonly CodeLetters[] = [
  lotsFrom(2, "A A B", "A A A A"),
  lotsFrom(9, "A B C", "A A A A"),
  lotsFrom(16, "B C D", "A A B B"),
  lotsFrom(26, "C D E", "A B B C"),
  lotsFrom(51, "C E F", "B B C C"),
  lotsFrom(91, "D F G", "B B C D"),
  lotsFrom(151, "E G H", "B C D E"),
  lotsFrom(281, "F H J", "B C D E"),
  lotsFrom(501, "G J K", "C C E F"),
  lotsFrom(1201, "H K L", "C D E G"),
  lotsFrom(3201, "J L M", "C D F G"),
  lotsFrom(10001, "K M N", "C D F H"),
  lotsFrom(35001, "L N P", "D E G J"),
  lotsFrom(150001, "M P Q", "D E G J"),
  lotsFrom(500001, "N Q R", "D E H K"),
];

const sampleSizes: [letter: string, size: number][] = [
  ["A", 2],
  ["B", 3],
  ["C", 5],
  ["D", 8],
  ["E", 13],
  ["F", 20],
  ["G", 32],
  ["H", 50],
  ["J", 80],
  ["K", 125],
  ["L", 200],
  ["M", 315],
  ["N", 500],
  ["P", 800],
  ["Q", 1250],
  ["R", 2000],
];

/** Each acceptance number of a single plan and the double plan that stands in its place. */
const singleAndDouble: [single: number, double: string][] = [
  [1, "0 2 1"],
  [2, "0 3 3"],
  [3, "1 3 4"],
  [5, "2 5 6"],
  [7, "3 6 9"],
  [10, "5 9 12"],
  [14, "7 11 18"],
  [21, "11 16 26"],
];
const doublePlans = new Map<SinglePlan, DoublePlan>([
  [0, "single"],
  [">", ">"],
  ["<", "<"],
  ...singleAndDouble,
]);

/** ISO 2859-1, table 2-A: single sampling plans for normal inspection. */
export const singleSampling: readonly SamplingPlans<SinglePlan>[] = sampleSizes.map(
  ([letter, size], row) => ({
    letter,
    size,
    ...plans((column) => singlePlan(row, column)),
  }),
);

/** ISO 2859-1, table 3-A: double sampling plans for normal inspection. The size is that of each sample. */
export const doubleSampling: readonly SamplingPlans<DoublePlan>[] = sampleSizes.map(([letter], row) => ({
  letter,
  size: row === 0 ? null : sampleSizes[row - 1][1],
  ...plans((column) => doublePlans.get(singlePlan(row, column))!),
}));

/** The table is the same staircase in every column, which starts one row higher in each. */
function singlePlan(row: number, column: number): SinglePlan {
  const step = row - (7 - column);
  if (step < 0) return ">";
  if (step === 0) return 0;
  if (step === 1) return row === 0 ? ">" : "<";
  if (step === 2) return ">";
  return singleAndDouble[step - 3]?.[0] ?? "<";
}

function plans<Plan>(planOf: (column: number) => Plan): Record<QualityLimit, Plan> {
  const entries = qualityLimits.map((limit, column) => [limit, planOf(column)]);
  return Object.fromEntries(entries) as Record<QualityLimit, Plan>;
}

function lotsFrom(from: number, general: string, special: string): CodeLetters {
  const [I, II, III] = general.split(" ");
  const [S1, S2, S3, S4] = special.split(" ");
  return { from, I, II, III, "S-1": S1, "S-2": S2, "S-3": S3, "S-4": S4 };
}
