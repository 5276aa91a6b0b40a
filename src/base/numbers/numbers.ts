/** A mixed fraction. */
export interface MixedFraction {
  /** The whole part, with the sign. */
  full: number;
  nominator: number;
  denominator: number;
}

interface Fraction {
  nominator: number;
  denominator: number;
}

const LARGEST_DENOMINATOR = 10_000_000;

/** A count for little room: 1234 gives "1.2K". What is no number comes back unchanged. */
export function shortNum<T>(value: T): T | string {
  if (typeof value !== "number" || Number.isNaN(value) || value < 1000) return value;
  if (value < 9950) return `${Math.round(value / 100) / 10}K`;
  if (value < 999_500) return `${Math.round(value / 1000)}K`;
  if (value < 9_950_000) return `${Math.round(value / 100_000) / 10}M`;
  return `${Math.round(value / 1_000_000)}M`;
}

/**
 * A number as a mixed fraction in lowest terms; null when it is none.
 * Between -1 and 0 the whole part can't carry the sign: the caller writes it.
 */
export function decToFrac(value: number): MixedFraction | null {
  if (!Number.isFinite(value)) return null;

  const { nominator, denominator } = toFraction(Math.abs(value));
  const whole = Math.floor(nominator / denominator);
  const divisor = greatestCommonDivisor(nominator, denominator);
  return {
    full: value < 0 ? 0 - whole : whole,
    nominator: (nominator % denominator) / divisor,
    denominator: denominator / divisor,
  };
}

function toFraction(value: number): Fraction {
  if (Number.isInteger(value)) return { nominator: value, denominator: 1 };

  const powerOfTen = value < 1 ? 1 : 10 ** Math.floor(1 + Math.log10(value));
  const { nominator, denominator } = closestFraction(value / powerOfTen);
  return { nominator: nominator * powerOfTen, denominator };
}

/**
 * Narrows the value down between two fractions, putting the mediant (the sums above and below the line)
 * in the place of one of them, until it is met or a denominator grows too large.
 */
function closestFraction(value: number): Fraction {
  let left: Fraction = { nominator: 0, denominator: 1 };
  let right: Fraction = { nominator: 1, denominator: 1 };

  while (left.denominator <= LARGEST_DENOMINATOR && right.denominator <= LARGEST_DENOMINATOR) {
    const mediant = mediantOf(left, right);
    if (value === quotient(mediant)) {
      if (mediant.denominator <= LARGEST_DENOMINATOR) return mediant;
      return right.denominator > left.denominator ? right : left;
    }
    if (value > quotient(mediant)) left = moveTowards(left, right, (bound) => value > quotient(bound));
    else right = moveTowards(right, left, (bound) => value < quotient(bound));
  }
  return left.denominator > LARGEST_DENOMINATOR ? right : left;
}

/**
 * Takes all steps that move the same bound at once. For a small value there are millions,
 * so their number is found by halving.
 */
function moveTowards(start: Fraction, goal: Fraction, allowed: (bound: Fraction) => boolean): Fraction {
  let done = 1;
  let tooMany = Math.floor((LARGEST_DENOMINATOR - start.denominator) / goal.denominator) + 2;
  while (tooMany - done > 1) {
    const middle = Math.floor((done + tooMany) / 2);
    if (allowed(mediantOf(start, goal, middle))) done = middle;
    else tooMany = middle;
  }
  return mediantOf(start, goal, done);
}

function mediantOf(one: Fraction, other: Fraction, times = 1): Fraction {
  return {
    nominator: one.nominator + times * other.nominator,
    denominator: one.denominator + times * other.denominator,
  };
}

function quotient({ nominator, denominator }: Fraction): number {
  return nominator / denominator;
}

function greatestCommonDivisor(one: number, other: number): number {
  return other === 0 ? one : greatestCommonDivisor(other, one % other);
}
