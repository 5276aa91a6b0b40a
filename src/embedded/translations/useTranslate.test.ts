/*
 * Checks that placeholders match value names in any letter case, that values are copied literally,
 * and that unknown names stay standing.
 */
import { expect, test } from "vitest";
import { translate } from "./useTranslate";

test("values go into a text as they are, whatever they hold", () => {
  expect(translate("ghost-message.update-success", { TYPE: "{name}", name: "$& <b>" })).toBe(
    "{name} '$& <b>' updated successfully",
  );
  expect(translate("validation.max-length", { field: undefined })).toBe(
    " cannot be longer than {length} characters",
  );
});
