/** What tells a company to which nobody has come yet from one that works with Vexo: the two can have the same name. */
export const AWAITED = "(nobody has signed in yet)";

export function partnerLabel({ name = "", isAwaited }: { name?: string; isAwaited?: boolean }): string {
  return isAwaited ? `${name} ${AWAITED}` : name;
}
