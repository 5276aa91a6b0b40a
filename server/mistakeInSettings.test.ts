/*
 * Tries each setting alone, with values that must pass and values that must be refused.
 */
import { expect, test } from "vitest";
import { mistakeInSettings } from "./mistakeInSettings.ts";

// Each row holds a name, good values and bad ones. "41OO" has two letters O, not zeros.
test.each([
  ["PORT", ["4100", "0"], ["41OO", "70000", "-1"]],
  [
    "ADDRESS",
    ["https://vexo.example", "http://10.0.0.7:4100/"],
    ["vexo.example", "vexo.example:443", "https://", "https://example.com/vexo"],
  ],
  [
    "MAP_HOSTS",
    ["https://maps.example *.tiles.example:8443"],
    ["maps.example, tiles.example", "'self'; script-src *"],
  ],
  [
    "ICE_SERVERS",
    ["[]", '[{"urls":["stun:a.example"]},{"urls":"turn:b.example","username":"u","credential":"c"}]'],
    ["stun:a.example", '{"urls":"stun:a.example"}', "[null]", '[{"urls":"turn:b.example"}]'],
  ],
])("%s is refused in plain words where it can't be meant as it stands", (name, good, bad) => {
  // An empty value counts as not set. The second argument of `expect` shows which value failed.
  for (const value of ["", ...good]) expect(mistakeInSettings({ [name]: value }), value).toBeUndefined();
  for (const value of bad)
    expect(mistakeInSettings({ [name]: value }), value).toContain(`${name} is "${value}"`);
});
