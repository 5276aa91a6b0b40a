/*
 * Draws in a real page to check that the theme's custom properties are there when content is first
 * attached, that they share one added style sheet and that their names and values come out as
 * expected. A second, plain test covers the labels of accents.
 */
import { expect, test, vi } from "vitest";
import { draw } from "../testing/draw";
import { appTheme } from "../theme";
import { accentColorLabel } from "./accentColorLabel";
import { ThemeCssProperties } from "./ThemeCssProperties";

test("the theme stands in the page once, as custom properties, before anything is painted", async () => {
  // The count grows by one only if nothing in this page has asked for ThemeCssProperties.instance
  // before: its sheet outlives a test.
  const before = document.adoptedStyleSheets.length;
  const seen: string[] = [];
  // The ref is called when React attaches the element, before the browser paints, so it records
  // what the first picture would be drawn with. The body inherits the property from the root.
  draw(<p ref={() => void seen.push(getComputedStyle(document.body).getPropertyValue("--shadows-8"))} />);
  await vi.waitFor(() => expect(seen).toHaveLength(1));
  expect(seen).not.toEqual([""]);
  ThemeCssProperties.instance.setCSSProperties(appTheme);
  expect(document.adoptedStyleSheets.length).toBe(before + 1);
  const style = getComputedStyle(document.documentElement);
  // Custom properties keep their text as it was written, so the expected values must match
  // createShadows and alpha to the space.
  expect(
    Object.fromEntries(
      [
        "--palette-text-primary",
        "--palette-primary-hover",
        "--palette-primary-outlined-border",
        "--typography-font-weight-regular",
        "--typography-h4-font-size",
        "--shadows-8",
      ].map((name) => [name, style.getPropertyValue(name)]),
    ),
  ).toEqual({
    "--palette-text-primary": "#192434",
    "--palette-primary-hover": "rgba(120, 142, 245, 0.05)",
    "--palette-primary-outlined-border": "rgba(120, 142, 245, 0.5)",
    "--typography-font-weight-regular": "400",
    "--typography-h4-font-size": "1.6rem",
    "--shadows-8":
      "0px 5px 5px -3px rgba(25, 36, 52, 0.2),0px 8px 10px 1px rgba(25, 36, 52, 0.14),0px 3px 14px 2px rgba(25, 36, 52, 0.12)",
  });
});

test("accents are called by words", () => {
  expect(["lightBlue", "default"].map(accentColorLabel)).toEqual(["Light Blue", "Default"]);
});
