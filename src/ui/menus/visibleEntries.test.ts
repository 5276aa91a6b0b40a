/*
 * Runs visibleEntries on lists with hidden entries and needless separators, and compares what is
 * left as one line of text.
 */
import { expect, test } from "vitest";
import type { MenuEntry } from "./MenuEntry";
import { visibleEntries } from "./visibleEntries";

const item = (text: string, hidden = false) => ({ text, hidden });

// Hiding Cut makes separators meet, and one of them stays.
test.each<[MenuEntry[], string]>([
  [["-", item("Copy"), "-", "-", item("Cut", true), item("Paste"), "-"], "Copy - Paste"],
  [[item("Copy"), "-", item("Cut", true), "-", item("Paste")], "Copy - Paste"],
  [["-", item("Copy", true), "-"], ""],
])("separators stand only between visible entries", (entries, shown) => {
  const texts = visibleEntries(entries).map((entry) => (entry === "-" ? "-" : "text" in entry && entry.text));
  expect(texts.join(" ")).toBe(shown);
});
