import { action, observable, observableRef, reaction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { html } from "../../base/text/html";
import { isEmpty } from "../../base/values/isEmpty";
import type { Contested } from "../../data/lists/joinLists";
import { List } from "../../data/lists/List";
import { ListService } from "../../data/lists/ListService";
import { Lists } from "../../data/lists/Lists";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { ListItemsController } from "./ListItemsController";
import { listColumns } from "./listColumns";

declare module "../../ui/screens/ViewController" {
  interface Inherited extends ManageListsModel {}
}

/** So many contested things fit into a question. */
const MOST_SHOWN = 10;

class ManageListsModel {
  /** Every item shows an icon that removes it. */
  @observable accessor isEditItems = false;
}

/** The lists of this device. Changes stay here until their list is uploaded; others than its editors only read. */
export class ManageListsController extends ViewController {
  override readonly model = new ManageListsModel();
  readonly mayEdit = Boolean(this.inherited("userCanEditLists"));
  readonly grid: RecordGrid<List> = new RecordGrid({
    source: Lists,
    columns: listColumns(this.mayEdit, (list) => this.upload(list)),
    readOnly: !this.mayEdit,
    clicksToEdit: 2,
    markDirty: false,
    hideableColumns: false,
    emptyText: "No lists.",
    searchIn: (list) => [list.name],
  });
  /** The editor of the selected list. */
  @observableRef accessor items: ListItemsController | undefined;

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.grid.events.on("edit", ({ record, field = "", originalValue }) =>
      record.noteChange({ [field]: originalValue ?? null }),
    );
    reaction(
      () => [this.grid.selected, this.items?.isOutdated] as const,
      ([list, isOutdated]) => (list !== this.items?.list || isOutdated) && this.#loadList(list),
      { signal: this.ended },
    );
    if (this.mayEdit) void this.loadOrClose(() => ListService.sync({ fullSync: true }));
    else this.grid.rows.filters.set("visible", (list) => list.visibleToAll);
  }

  /** Whether the selected list has changes that the server's version can replace. */
  get resetList(): boolean {
    const list = this.grid.selected;
    return Boolean(list?.dirty && !list.phantom);
  }

  addList = () => this.grid.addEmpty(new List({ id: crypto.randomUUID(), phantom: true, dirty: true }));

  /** Discards the changes of the selected list, or else deletes it. */
  reset = async () => {
    const list = this.grid.selected;
    if (!list) return;
    this.items?.savePending();
    if (!(await UI.confirmWarning(`List "${list.name ?? ""}"`, resetQuestion(list)))) return;
    this.grid.selection.clear();
    if (list.phantom) Lists.remove(list);
    else if (list.dirty) await this.attempt(() => ListService.discardChanges(list), "Syncing...");
    else await ListService.remove(list).catch(reportFailure);
  };

  async upload(list: List): Promise<void> {
    this.items?.savePending();
    if (!isComplete(list))
      return UI.ghostMsg(
        "Invalid list.<br>Enter a list name and make sure all required values are provided.",
      );
    await this.attempt(
      () =>
        ListService.upload(
          list,
          (contested) => askWhose(list, contested),
          () => UI.confirm(`List "${list.name}"`, "Somebody has deleted this list. Make it anew?"),
        ),
      "Uploading...",
    );
    this.grid.selection.select(list);
  }

  @action
  #loadList(list: List | undefined): void {
    this.items?.end();
    this.items = list && new ListItemsController(list, this);
  }
}

/** Others have changed the same things of a list. Without an answer, it stays as it is here. */
async function askWhose(
  { name }: List,
  contested: readonly Contested[],
): Promise<keyof Contested | undefined> {
  const lines = contested
    .slice(0, MOST_SHOWN)
    .map(({ mine, theirs }) => `Yours: ${mine}. Theirs: ${theirs}.`);
  const rest = contested.length - lines.length;
  const { button } = await UI.messageBox({
    title: `List "${name}"`,
    message: html`Somebody else has changed the same as you. Which should stay, yours or theirs?<br><br>${[
      ...lines,
      rest > 0 && `and ${rest} more`,
    ]}`,
    buttons: { cancel: "Cancel", no: "Theirs", yes: "Yours" },
    buttonCls: { yes: "outlined" },
  });
  if (button === "yes") return "mine";
  return button === "no" ? "theirs" : undefined;
}

function resetQuestion({ phantom, dirty }: List): string {
  if (phantom) return "Delete list draft?";
  return dirty ? "Discard changes and reset to original list?" : "Delete from the cloud?";
}

/** Nested items need no short value: their text stands in for it. What the server fills in may lack them, too. */
function isComplete({ name, valid, valueField, isPopulated, items }: List): boolean {
  const needsValues = valueField && !isPopulated;
  return Boolean(name?.trim()) && valid && !(needsValues && items.some(({ v }) => isEmpty(v)));
}
