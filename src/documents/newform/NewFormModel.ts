import { action, actionBound, computed, observable, observableRef } from "mobx";
import { Const } from "../../base/reference/Const";
import { nameDataSets } from "../../base/templates/nameDataSets";
import { partnerLabel } from "../../data/partners/partnerLabel";
import type { MergeTarget } from "../../data/templates/getMergeTemplates";
import type { Template } from "../../data/templates/Template";
import type { SyncTarget } from "../../data/templates/TemplateService";
import { Templates } from "../../data/templates/Templates";
import { MergeOutput, type NewFormChoice, type SourceForm } from "../../forms/newDocuments/getNewFormOptions";

const actions = [
  { v: Const.MERGE_ACTION_CREATE_AS_CHILD, t: "Create As Child" },
  { v: Const.MERGE_ACTION_CREATE_AS_PARENT, t: "Create As Parent" },
  { v: Const.MERGE_ACTION_COPY, t: "Copy" },
  { v: Const.MERGE_ACTION_REPLACE, t: "Replace" },
];

const outputs = [
  { v: MergeOutput.oneForEach, t: "Create document for each selected" },
  { v: MergeOutput.oneForAll, t: "Merge all selected into 1 document" },
];

/** What has been chosen in the dialog for new documents, and what is left to choose. */
export class NewFormModel {
  @observableRef accessor forms: readonly SourceForm[] = [];
  @observable accessor searchTerm = "";
  @observableRef accessor selected: MergeTarget | undefined;
  @observable accessor defaultDataSetName: string | null = null;
  @observable accessor mergeAction: number | null = null;
  @observable accessor mergeOutput: number | null = null;
  /** The partners are shown in place of the templates. */
  @observable accessor isSendToPartners = false;
  readonly partners = new PartnerChoice();

  get selectedTemplate(): Template | undefined {
    return this.selected && Templates.findBy("templateId", this.selected.templateId);
  }

  /** The sets of default data that the user has to choose from. */
  @computed get templateDefaults(): { t: string }[] {
    const sets = this.selectedTemplate?.defaultData ?? [];
    if (sets.length < 2 || this.selected?.skipDefaultDataSelection) return [];
    return nameDataSets(sets)
      .map(({ name }) => ({ t: name }))
      .sort((a, b) => a.t.localeCompare(b.t));
  }

  @computed get mergeActions(): typeof actions {
    return actions.filter(({ v }) => v & (this.selected?.mergeAction ?? 0));
  }

  @computed get mergeOutputs(): typeof outputs {
    if (!this.selected || this.forms.length < 2) return [];
    const only = this.selected.targetRestrictions ?? 0;
    return outputs.filter(({ v }) => only <= 0 || v === only);
  }

  get hasRequiredInputs(): boolean {
    return (
      this.selected !== undefined &&
      (!this.templateDefaults.length || Boolean(this.defaultDataSetName)) &&
      (this.mergeActions.length < 2 || Boolean(this.mergeAction)) &&
      (this.forms.length < 2 || Boolean(this.mergeOutput))
    );
  }

  get canSendToPartners(): boolean {
    const settings = this.selectedTemplate?.syncSettings ?? [];
    return this.forms.length > 0 && settings.some(({ permissible }) => permissible);
  }

  /** Nothing as long as something is missing. */
  get choice(): NewFormChoice | undefined {
    const { forms, selected: target, partners } = this;
    if (!target || !this.hasRequiredInputs || (this.isSendToPartners && !partners.chosen.length))
      return undefined;
    return {
      forms,
      target,
      action: this.mergeAction ?? undefined,
      defaultDataSetName: this.defaultDataSetName ?? undefined,
      isBatchCreate: this.mergeOutput === MergeOutput.oneForEach,
      syncTo: partners.chosen.map(({ id }) => id),
    };
  }

  /** Starts anew with another target: what it leaves no choice about is chosen. */
  @action
  select(target: MergeTarget | undefined): void {
    this.selected = target;
    this.defaultDataSetName = null;
    this.mergeAction = onlyOf(this.mergeActions);
    this.mergeOutput = onlyOf(this.mergeOutputs);
  }

  /** Takes up what was chosen before for the same target, as far as it is still offered. */
  @action
  chooseAgain(before: Pick<NewFormModel, "defaultDataSetName" | "mergeAction" | "mergeOutput">): void {
    const { defaultDataSetName: name, mergeAction, mergeOutput } = before;
    if (this.templateDefaults.some(({ t }) => t === name)) this.defaultDataSetName = name;
    if (this.mergeActions.some(({ v }) => v === mergeAction)) this.mergeAction = mergeAction;
    if (this.mergeOutputs.some(({ v }) => v === mergeOutput)) this.mergeOutput = mergeOutput;
  }
}

function onlyOf(items: readonly { v: number }[]): number | null {
  return items.length === 1 ? items[0].v : null;
}

type Partner = { id: string; name: string };

/** The partners that get a new document. They are added in a drop-down, which offers only those not chosen before. */
class PartnerChoice {
  @observableRef accessor #available: readonly Partner[] = [];
  @observableRef accessor #added: readonly string[] = [];
  /** The ids that are ticked in the open drop-down. */
  @observableRef accessor ticked: readonly string[] = [];

  @computed get offered(): readonly Partner[] {
    return this.#available.filter(({ id }) => !this.#added.includes(id));
  }

  @computed get chosen(): readonly Partner[] {
    const ids = new Set([...this.#added, ...this.ticked]);
    return this.#available.filter(({ id }) => ids.has(id));
  }

  /** Starts anew, with none chosen. */
  @action
  offer(targets: readonly SyncTarget[]): void {
    this.#available = targets
      .map((target) => ({ id: target.clientId ?? target.tenantId, name: partnerLabel(target) }))
      .sort((a, b) => a.name.localeCompare(b.name));
    this.#added = [];
    this.ticked = [];
  }

  /** The drop-down has closed. */
  @actionBound
  keepTicked(): void {
    this.#added = [...this.#added, ...this.ticked];
    this.ticked = [];
  }

  @action
  remove(partner: Partner): void {
    this.keepTicked();
    this.#added = this.#added.filter((id) => id !== partner.id);
  }
}
