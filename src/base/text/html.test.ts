/*
 * Compares whole strings from `html` with the expected markup: values are encoded, lists joined,
 * trusted parts kept, and zero still shown.
 */
import { expect, test } from "vitest";
import { html, trusted } from "./html";

test.each([
  [html`<b>${'<i> & "x"'}</b>`, "<b>&lt;i&gt; &amp; &quot;x&quot;</b>"],
  [html`${["<a>", "b"]}.`, "&lt;a&gt;<br>b."],
  [html`${trusted(html`<b>${"<"}</b>`)}`, "<b>&lt;</b>"],
  [html`${0}${null}${undefined}${false}`, "0"],
])("a message encodes what is put into it: %s", (made, expected) => {
  expect(made).toBe(expected);
});
