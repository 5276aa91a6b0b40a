import type { DataEntry } from "../entries/DataEntry";
import type { ChangingTemplate } from "../templates/formerSettings";
import type { PageComponent } from "../templates/PageComponent";
import { nameOfButton, radioButtons } from "../templates/radioButtons";
import { componentsByKey } from "../templates/walkPages";
import { removeKeyIndices } from "../text/strings";

/** What a radio button is called, and behind that what it was called before, the latest first. */
type Names = readonly unknown[];

/**
 * Gives for an answer of one radio group that of another which means the same: the buttons of either can have got other names
 * since both had the same.
 */
export function sameAnswer(here: readonly Names[], there: readonly Names[]): (answer: unknown) => unknown {
  return (answer) => {
    for (const name of [answer, ...(buttonCalled(answer, here) ?? [])]) {
      const button = buttonCalled(name, there);
      if (button) return button[0];
    }
    return answer;
  };
}

/** Gives the values of a template's documents, whose radio groups say what their buttons are called by now. */
export function withPresentAnswers(template: ChangingTemplate): (data: DataEntry[]) => DataEntry[] {
  const groups = componentsByKey(template.pages, radioButtons);
  if (!groups.size) return (data) => data;
  const answers = new Map(
    Array.from(groups, ([key, group]) => [key, sameAnswer([], namesOfButtons(group, template))]),
  );
  return (data) =>
    data.map((entry) => {
      const toAnswer = answers.get(removeKeyIndices(entry.k));
      return toAnswer ? { ...entry, v: toAnswer(entry.v) } : entry;
    });
}

/** The names of a radio group's buttons; none for any other component. */
export function namesOfButtons(
  group: PageComponent | undefined,
  { formerProposals = [] }: ChangingTemplate,
): Names[] {
  if (group?.xtype !== "radiogroup") return [];
  return (group.items ?? []).map((button) => {
    const former = formerProposals.flatMap(({ answers }) => answers?.[button.itemId ?? ""] ?? []);
    return [nameOfButton(button), ...former.reverse()];
  });
}

/** Another button can have a former name by now. */
function buttonCalled(name: unknown, buttons: readonly Names[]): Names | undefined {
  return buttons.find(([present]) => present === name) ?? buttons.find((names) => names.includes(name));
}
