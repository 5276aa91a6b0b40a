import { Const } from "../../base/reference/Const";
import { regex, removeKeyIndices } from "../../base/text/strings";
import type { MergeOptions } from "../../data/documents/mergeForms";
import { ResourceService } from "../../data/resources/ResourceService";
import { getMergeTemplates, givesOneEach, type MergeTarget } from "../../data/templates/getMergeTemplates";
import { Templates } from "../../data/templates/Templates";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { NewFormOptions } from "./createFromOptions";

export const MOST_SOURCES = 100;

/** What comes of several documents. */
export const MergeOutput = { oneForEach: 1, oneForAll: 2 } as const;

/** The screen that the windows on the way hang under. */
export type Opener = Pick<AnyController, "open" | "underMask">;

export interface SourceForm {
  formId?: string;
  templateId?: string;
}

export interface NewFormRequest {
  /** The documents that the new ones are made from; none for a blank one. */
  forms?: readonly SourceForm[];
  /** The data key of a table whose rows become documents, or the key path of one of its rows. */
  pluckKey?: string;
  /** Only documents of these templates may be made. */
  templateIds?: readonly string[];
  taskEventId?: string;
  /** The parents of a blank document. */
  parentIds?: readonly string[];
  /** The user may drop the documents, and make a blank one. */
  allowDeselect?: boolean;
  animateTarget?: Element;
}

/** What the user has chosen in the dialog, or what there was no choice about. */
export interface NewFormChoice extends Pick<MergeOptions, "action" | "defaultDataSetName" | "syncTo"> {
  forms: readonly SourceForm[];
  target: MergeTarget;
  isBatchCreate: boolean;
}

/** Finds out what is to be made, with as few questions as possible. Options without `forms` stand for a blank document. */
export async function getNewFormOptions(
  opener: Opener,
  request: NewFormRequest,
): Promise<NewFormOptions | undefined> {
  const { forms = [], pluckKey, templateIds, taskEventId, allowDeselect, animateTarget } = request;
  const isRow = regex.endsWithKeyIndex.test(pluckKey ?? "");
  const tableKey = pluckKey && isRow ? removeKeyIndices(pluckKey).slice(0, -1) : pluckKey;
  const isFromEachRow = Boolean(pluckKey) && !isRow && forms.length === 1;

  const wanted = { forms, pluckKey: tableKey, outputTemplateIds: templateIds };
  const findTargets = () => getMergeTemplates(wanted);
  let targets = findTargets();
  if (!targets) {
    // Templates and their relationships may have been set up after this device's last synchronisation.
    await opener.underMask(ResourceService.syncTemplates);
    targets = findTargets();
  }
  if (!targets) return refuse("No matching template available");
  if (forms.length > MOST_SOURCES) return refuse(`Select 1-${MOST_SOURCES} documents.`);
  // The server chooses the target by the documents' values.
  if (forms.length && !targets.length) {
    const isFromEach = forms.length > 1 && givesOneEach(wanted);
    return { forms, mergeOptions: { taskEventId }, isBatchCreate: isFromEachRow || isFromEach };
  }

  const choice =
    onlyChoice(forms, targets) ??
    (await opener.open("vexo-newform", {
      forms,
      templateMergeTargets: findTargets,
      allowDeselect,
      animateTarget,
    }));
  if (!choice) return undefined;

  const { targetId, templateId, fieldMappings, prefillFields } = choice.target;
  const { action, defaultDataSetName, syncTo } = choice;
  const options: NewFormOptions = {
    forms: choice.forms,
    mergeOptions: { taskEventId, targetId, templateId, action, defaultDataSetName, syncTo },
    fieldMappings,
    isBatchCreate: choice.isBatchCreate || isFromEachRow,
  };
  const template = Templates.findBy("templateId", templateId);
  if (!options.isBatchCreate || !template || !prefillFields?.length) return options;
  const prefillData = await opener.open("vexo-mergeeditor", { template, prefillFields });
  return prefillData && { ...options, prefillData };
}

/** Nothing when the user has something to choose. */
function onlyChoice(
  forms: readonly SourceForm[],
  targets: readonly MergeTarget[],
): NewFormChoice | undefined {
  const [target] = targets;
  if (!forms.length || targets.length !== 1 || !target.skipDefaultDataSelection) return undefined;
  const actions = (target.mergeAction ?? 0) & ~Const.MERGE_ACTION_POPULATE;
  if (actions & (actions - 1)) return undefined; // there is more than one
  // The relationship may be another one by now.
  const only = { forms, target, action: actions || undefined };
  const output = forms.length === 1 ? MergeOutput.oneForAll : target.targetRestrictions;
  if (output === MergeOutput.oneForEach) return { ...only, isBatchCreate: true };
  return output === MergeOutput.oneForAll ? { ...only, isBatchCreate: false } : undefined;
}

function refuse(reason: string): undefined {
  UI.ghostMsg(reason);
}
