import { plainText } from "../../src/base/text/plainText.ts";
import { attributeOf } from "./attributeOf.ts";

export interface Sheet {
  name: string;
  /** Counted from 1, with those that are hidden. */
  number: number;
  /** The part of the workbook that holds it. */
  path: string;
}

const sheet = /<(?:[^\s<>/:]+:)?sheet\s[^<>]*/g;
const relationship = /<(?:[^\s<>/:]+:)?Relationship\s[^<>]*/g;

/** The sheets that people see in a workbook, in the order of their tabs. */
export function sheetsIn(workbook: string, relationships: string): Sheet[] {
  const targets = (relationships.match(relationship) ?? []).map(
    (tag) => [attributeOf(tag, "Id"), attributeOf(tag, "Target")] as const,
  );
  const targetOf = new Map(targets);
  return (workbook.match(sheet) ?? []).flatMap((tag, index) => {
    if (/hidden/i.test(attributeOf(tag, "state") ?? "")) return [];
    const path = targetOf.get(attributeOf(tag, "\\w+:id"))?.replace(/^(?:\/?xl\/)?/, "xl/") ?? "";
    return { name: plainText(attributeOf(tag, "name")), number: index + 1, path };
  });
}
