const LONGEST_NAME = 50;

/** A name as notices have room for it. */
export function shortened(name: string, longest = LONGEST_NAME): string {
  return name.length > longest ? `${name.slice(0, longest)}…` : name;
}
