/*
 * Lists what can be made, follows the user's selection and closes with the resulting choice.
 * Targets come from a finder function, are loaded as rows into a collection and reach the model
 * through the grid's selectionchange event. A reaction on the finder lists them again when the
 * templates change and then restores the selection. The model's choices hang on the selected
 * target, so the selection has to be set before them.
 */
import { action, actionBound, compareStructural, reaction, runInAction } from "mobx";
import { Collection } from "../../base/records/Collection";
import { text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { ResourceService } from "../../data/resources/ResourceService";
import { getMergeTemplates, lacksRights, type MergeTarget } from "../../data/templates/getMergeTemplates";
import { TemplateService } from "../../data/templates/TemplateService";
import { templateSearch } from "../../data/templates/templateSearch";
import { templateGroupHeader } from "../../forms/newDocuments/GroupTitle";
import type { NewFormChoice, NewFormRequest } from "../../forms/newDocuments/getNewFormOptions";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { type AnyController, ViewController } from "../../ui/screens";
import { NewFormModel } from "./NewFormModel";

export interface NewFormInputs extends Pick<NewFormRequest, "forms" | "allowDeselect" | "animateTarget"> {
  /** What can be made, as the device's templates have it now; without it, a blank document of any template. */
  templateMergeTargets?: () => readonly MergeTarget[] | undefined;
}

class TargetRow extends record({
  id: text(),
  name: text(""),
  groupName: text(""),
  target: value<MergeTarget>(),
}) {}

/** Lets the user choose what is to be made. It creates nothing itself. */
export class NewFormController extends ViewController<NewFormInputs, NewFormChoice> {
  override readonly model = new NewFormModel();
  readonly #rows = new Collection(TargetRow);
  /**
   * Replaced by #offer; until then there is nothing to list.
   */
  #findTargets: NonNullable<NewFormInputs["templateMergeTargets"]> = () => undefined;
  readonly selection = new RowSelection<TargetRow>({ keeps: "listed" });
  readonly grid = new GridModel<TargetRow>({
    selection: this.selection,
    source: this.#rows,
    columns: [{ dataIndex: "name", flex: 1, cellWrap: true }],
    hideHeaders: true,
    trackOver: true,
    // A getter, so the rights are looked up when the text is read, not when the controller is
    // built.
    get emptyText() {
      return lacksRights()
        ? "You have no right to begin documents yet. An administrator can give you a role for it."
        : "No templates found.";
    },
    groupHeader: templateGroupHeader,
  });

  constructor(inputs: NewFormInputs, parent?: AnyController) {
    super(inputs, parent);
    this.grid.rows.grouping = { id: "group", value: ({ groupName }) => groupName, startsClosed: true };
    this.grid.events.on("selectionchange", ([row]) => this.model.select(row?.target));
    // Has to precede the reaction, which calls the finder at once to learn what it depends on.
    // That first result causes no second listing.
    this.#offer(inputs.forms ?? [], inputs.templateMergeTargets);
    // Compared by structure: a new array with equal targets doesn't list again, and so doesn't
    // disturb the selection.
    reaction(
      () => this.#findTargets(),
      () => this.#listAgain(),
      { equals: compareStructural, signal: this.ended },
    );
    void ResourceService.fetchNews();
  }

  @actionBound
  search(term: string): void {
    const matches = templateSearch(term);
    this.model.searchTerm = term;
    this.grid.rows.filters.set("search", ({ name, groupName, target }) =>
      matches(name, groupName, target?.templateId),
    );
    // Groups start closed, which would keep the matches out of sight.
    this.grid.rows.openGroups(() => true);
    this.#selectOnlyRow();
  }

  /** Drops the documents: the new one will be blank. */
  clearSelected = () => this.#offer([], undefined);

  /**
   * Doesn't touch the list itself: changed templates arrive through the reaction.
   */
  refreshTemplates = () => this.attempt(ResourceService.syncTemplates);

  async showPartners(): Promise<void> {
    const { model } = this;
    const templateId = model.selected?.templateId;
    if (!templateId) return;
    await this.attempt(async () => {
      // Fetched before the view switches, so a failed request leaves the templates on show and the
      // model unchanged.
      const targets = await TemplateService.getSyncTargets(templateId);
      runInAction(() => {
        model.partners.offer(targets);
        model.isSendToPartners = true;
      });
    });
  }

  @actionBound
  showTemplates(): void {
    this.model.isSendToPartners = false;
    // The model's choice reads the chosen partners in either view, so any left here would still
    // end up in syncTo.
    this.model.partners.offer([]);
  }

  create = () => this.close(this.model.choice);

  @action
  #offer(forms: NewFormChoice["forms"], findTargets: NewFormInputs["templateMergeTargets"]): void {
    this.model.forms = forms;
    this.#findTargets = findTargets ?? (() => getMergeTemplates());
    this.showTemplates();
    // Comes before #list, which may open the groups again.
    this.grid.rows.openGroups(() => false);
    this.#list();
  }

  /** Offers what has come, and no longer what has gone. What the user has chosen stays as far as it can. */
  #listAgain(): void {
    // Remembered first, because #list clears the selection and with it the model's choices.
    const { record } = this.selection;
    const { defaultDataSetName, mergeAction, mergeOutput } = this.model;
    this.#list();
    // Compares the objects themselves, so it relies on loadData keeping the record of an id that
    // it already has.
    if (!record || !this.#rows.records.includes(record)) return;
    // Selecting resets action, output and default data for the target, so they are restored only
    // after it.
    this.selection.select(record);
    this.model.chooseAgain({ defaultDataSetName, mergeAction, mergeOutput });
  }

  #list(): void {
    const { rows } = this.grid;
    const targets = this.#findTargets() ?? [];
    this.selection.clear();
    this.#rows.loadData(
      targets.map((target) => {
        const { templateId, targetId, name, groupName } = target;
        // One template can come with several targets, so the id needs both parts. Without a
        // targetId it reads "abc1,undefined", which still tells templates apart.
        return { id: `${templateId},${targetId}`, name, groupName, target };
      }),
    );
    // A single group needs no choosing between groups, and a search must go on showing its
    // matches.
    if (rows.groups.length === 1 || this.model.searchTerm) rows.openGroups(() => true);
    this.#selectOnlyRow();
  }

  #selectOnlyRow(): void {
    const { records } = this.grid.rows;
    // Two or more rows, or none, leave nothing selected, so an earlier selection is dropped too.
    this.selection.select(records.length === 1 ? records : []);
  }
}
