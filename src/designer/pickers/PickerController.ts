import { Collection } from "../../base/records/Collection";
import { flag, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { Template } from "../../data/templates/Template";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { painted } from "../../ui/painted";
import { ViewController } from "../../ui/screens";
import type { FormEditorNode } from "../page/FormEditorNode";

export interface PickerInputs {
  /** The property that shows what is chosen. */
  propName: string;
  template: Template;
  nodes: readonly FormEditorNode[];
}

export interface Picked {
  /** Writes the choice into the nodes and the template. The designer runs it, and stores the page with it. */
  apply(): void;
}

/** Something that can be chosen; the choice of nothing has no `choiceId`. */
export class Choice extends record({
  choiceId: value<string | null>(null),
  text: text(""),
  type: text(""),
  /** Only this device has it: no document elsewhere would find it. */
  isDraft: flag(false),
}) {}

/** A window in which one click, or Enter, chooses a row. Rows that the components have already are marked. */
export abstract class PickerController extends ViewController<PickerInputs, Picked> {
  readonly #choices = new Collection(Choice);
  readonly grid = new GridModel<Choice>({
    source: this.#choices,
    selection: new RowSelection({ mode: "multi", checkOnly: true }),
    hideHeaders: true,
    trackOver: true,
    rowClass: () => "picker-choice",
    groupHeader: ({ records }) => this.groupName(records[0]),
    columns: [{ dataIndex: "text", flex: 1 }],
  });

  /** Returns nothing for a choice that can't be made. */
  protected abstract choose(choice: Choice): Picked | undefined;

  protected groupName(choice: Choice): string {
    return choice.type;
  }

  protected async offer(choices: readonly Choice[], marked: readonly unknown[]): Promise<void> {
    const { events, selection, focus } = this.grid;
    // The choice of nothing stands first.
    const sorted = choices.toSorted(
      (a, b) => Number(!b.choiceId) - Number(!a.choiceId) || a.text.localeCompare(b.text),
    );
    this.#choices.add(...sorted);
    selection.select(sorted.filter(({ choiceId }) => marked.includes(choiceId)));
    events.on("click", ({ record }) => this.#onSelect(record));
    events.on("key", (event) => {
      if (event.key !== "Enter" && event.key !== " ") return true;
      event.preventDefault();
      this.#onSelect(focus.record);
      return false;
    });
    await painted();
    const [first = this.grid.rows.records[0]] = selection.records;
    focus.set({ row: first, column: 0 });
    this.grid.reveal(first);
    this.grid.view?.focus();
  }

  #onSelect(choice: Choice | undefined): void {
    const { records } = this.grid.selection;
    const isMarked = records.length === 1 && records[0] === choice && this.inputs.nodes.length === 1;
    const picked = choice && !isMarked && this.choose(choice);
    if (picked) void this.close(picked);
  }
}
