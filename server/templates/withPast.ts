/*
 * Makes a changed template carry its history along: former settings, formula times, old keys and
 * fields that are gone. withPast sets its own members after those of the helpers, so they win.
 */
import { withFormerSettings } from "../../src/base/templates/formerSettings.ts";
import { withFormulaTimes } from "../../src/base/templates/formulaTimes.ts";
import { followKey, type MovedKeys } from "../../src/base/templates/movedKeys.ts";
import type { Template, TemplatePast } from "../records/Template.ts";
import { formerSettings } from "../store/restrictionFor.ts";
import { fieldsGone } from "./goneFields.ts";

/** That of a new template, whatever its designer's device says. */
export const noPast: Record<keyof TemplatePast, undefined> = {
  formerProposals: undefined,
  formerKeys: undefined,
  goneFields: undefined,
  formulaTimes: undefined,
  formerSyncSettings: undefined,
};

/** A changed template that remembers what it was. */
export function withPast(template: Template, before: Template, moved: MovedKeys = new Map()): Template {
  const goneFields = fieldsGone(before, template);
  return {
    ...withFormulaTimes(withFormerSettings(template, before, goneFields), before),
    formerKeys: keysBefore(before, moved),
    goneFields,
    formerSyncSettings: formerSettings(before),
  };
}

/**
 * With formerKeys { a: "b" } and a move that leads b back to a, the earlier entry becomes a to a
 * and is dropped, which leaves { b: "a" }. Where both name the same old key, moved wins, as it
 * comes last.
 */
function keysBefore({ formerKeys = {} }: Template, moved: MovedKeys): Record<string, string> {
  const earlier = Object.entries(formerKeys).map(([from, to]) => [from, followKey(moved, to)]);
  return Object.fromEntries([...earlier, ...moved].filter(([from, to]) => from !== to));
}
