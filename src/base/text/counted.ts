/** A number with what it counts: "1 document", "3 documents". */
export function counted(count: number, what: string): string {
  return `${count} ${what}${count === 1 ? "" : "s"}`;
}
