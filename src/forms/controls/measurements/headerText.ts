/** A group's name in two lines: its first member, then the others. */
export function headerText(block: string): string {
  return block.replace(" | ", "\n");
}
