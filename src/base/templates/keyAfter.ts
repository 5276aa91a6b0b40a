const ALPHABET = "abcdefghijklmnopqrstuvwxyz0123456789";

/** The automatic data key after this one: a, b, … z, aa, … a9, ba, … z9, aaa. Keys begin with a letter. */
export function keyAfter(key: string): string {
  if (!key) return "a";
  const rest = key.slice(0, -1);
  const next = ALPHABET[ALPHABET.indexOf(key.slice(-1)) + 1];
  const mayStand = next && (rest || next >= "a");
  return mayStand ? rest + next : `${keyAfter(rest)}a`;
}
