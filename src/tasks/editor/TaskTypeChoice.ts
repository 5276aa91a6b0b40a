/*
 * Narrows the task types down in steps: available keeps those that accept the template of the
 * documents, shown keeps those of them that match the search, and selected looks for the picked id
 * among the shown. When nothing is left to show, noTypesReason tells why. The lists are derived
 * from the store and the search, so they follow types that are loaded later.
 */
import { action, computed, observable } from "mobx";
import { searchFor } from "../../base/text/searchFor";
import type { TaskType } from "../../embedded/records/taskSettings";
import { selectCurrentUser, selectTaskTypes } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import type { SelectedForm } from "../screens";

const configuringRoles = ["Admin", "TaskAdmin"];

/** Why no type is shown. */
export type NoTypesReason = "ask-administrator" | "configure" | "search" | "selected-forms" | "needs-forms";

/** The first step of a new task: which types fit the selected documents, and which one the user has picked. */
export class TaskTypeChoice {
  @observable accessor search = "";
  @observable accessor selectedId = "";
  readonly #templateIds: readonly string[];

  constructor(selectedForms: readonly SelectedForm[]) {
    // Documents of the templates A, A and B leave A and B, which counts as mixed; A and A leave
    // one template.
    this.#templateIds = [...new Set(selectedForms.map(({ templateId }) => templateId))];
  }

  get hasMixedTemplates(): boolean {
    return this.#templateIds.length > 1;
  }

  @computed get available(): readonly TaskType[] {
    if (this.hasMixedTemplates) return [];
    // Undefined when there are no documents; then only types that name no input template pass.
    const [templateId] = this.#templateIds;
    return selectTaskTypes(store).filter(
      ({ inputTemplateIds: ids }) => !ids.length || ids.includes(templateId),
    );
  }

  @computed get shown(): readonly TaskType[] {
    const matches = searchFor(this.search);
    return this.available.filter(({ name }) => matches(name));
  }

  get selected(): TaskType | undefined {
    return this.shown.find(({ id }) => id === this.selectedId);
  }

  get noTypesReason(): NoTypesReason {
    const mayConfigure = selectCurrentUser(store)?.roles?.some((role) => configuringRoles.includes(role));
    // Comes first, because without any types neither the search nor the documents are the reason.
    if (!selectTaskTypes(store).length) return mayConfigure ? "configure" : "ask-administrator";
    if (this.search) return "search";
    return this.#templateIds.length ? "selected-forms" : "needs-forms";
  }

  @action
  select(id: string): void {
    this.selectedId = id;
  }

  /** A search that hides the selected type takes the selection away for good. */
  @action
  setSearch(search: string): void {
    this.search = search;
    // Has to follow the new search: selected looks among the types shown now, and a hidden one
    // yields the empty id.
    this.selectedId = this.selected?.id ?? "";
  }
}
