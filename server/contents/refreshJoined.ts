import { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import { hiddenToClear } from "../../src/base/calculation/Hiding.ts";
import { groupsOfButtons } from "../../src/base/calculation/radioChoices.ts";
import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import { firstByKey } from "../../src/base/entries/firstContents.ts";
import { lastingKeys } from "../../src/base/entries/rowNames.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";
import { changedFields, derivedIn } from "./joinContents.ts";
import { refreshDerived } from "./refreshDerived.ts";
import { without } from "./without.ts";

/**
 * What has been joined, with all that follows from it. What the answers of one side hide of the other's is cleared where the
 * template wants that, as when somebody gives these answers and leaves the form. What a side has hidden already stays.
 */
export function refreshJoined(
  joined: FormContent,
  sides: Record<"own" | "present", FormContent> & { before?: FormContent },
  template: Template,
  attachments?: DocumentContent["attachments"],
): FormContent {
  const { own, present, before = present } = sides;
  const [mine, old, theirs] = [own, before, present].map(({ data }) => firstByKey(data));
  const haveEntered = (key: string) => mine.get(key) === old.get(key) && theirs.get(key) !== old.get(key);
  const changed = changedFields(own, joined, template);
  if (!changed.length && !present.data.some(({ k }) => haveEntered(k))) return joined;
  const others = { data: present.data, changed: () => changedFields(present, joined, template), haveEntered };
  const refreshed = refreshDerived(joined, changed, template, attachments, others);
  if (!walkPages(template.pages ?? [], ({ clearHiddenData }) => clearHiddenData).length) return refreshed;

  const hiddenIn = (content: FormContent, entered = content) =>
    hiddenEntries(new ClosedForm({ ...content, attachments }, template), entered, template);
  const hidden = hiddenIn(refreshed, joined);
  if (!hidden.length) return refreshed;
  const hiddenBefore = new Set(
    [own, present].flatMap((side) => hiddenIn(side).map(lastingKeys(side, template))),
  );
  const nameOf = lastingKeys(joined, template);
  const gone = new Set(hidden.filter((key) => !hiddenBefore.has(nameOf(key))));
  if (!gone.size) return refreshed;
  const rest = without(joined, (key) => gone.has(key));
  return refreshJoined(rest, sides, template, attachments); // which may hide more
}

/** What has been entered in fields that a form hides, and that are to be cleared then. Results come and go by themselves. */
function hiddenEntries(form: ClosedForm, { data, files }: FormContent, template: Template): string[] {
  const isDerived = derivedIn(template);
  const keys = [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
  const entered = keys.filter((key) => !isDerived(key));
  const hidden = new Set(hiddenToClear(form, entered));
  // A chosen button is the answer of its group.
  const groupOf = groupsOfButtons(template.pages);
  const answers = data.flatMap(({ k, v }) => (v === true && hidden.has(k) ? (groupOf(k) ?? []) : []));
  return [...hidden, ...answers];
}
