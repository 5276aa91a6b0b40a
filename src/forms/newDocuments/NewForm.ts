import { nameDataSets } from "../../base/templates/nameDataSets";
import { createForm } from "../../data/documents/createForm";
import type { MergeResult } from "../../data/documents/mergeForms";
import { Templates } from "../../data/templates/Templates";
import { UI } from "../../ui/UI";
import { createFromOptions } from "./createFromOptions";
import { getNewFormOptions, type NewFormRequest, type Opener } from "./getNewFormOptions";

export interface NewFormResult extends MergeResult {
  /** Made of other documents by the server, not blank on the device. */
  isMerge: boolean;
}

/** The way to new documents, for every screen that offers one. */
export const NewForm = {
  getNewFormOptions,
  createFromOptions,

  /** Asks what has to be asked, and creates. Nothing when the user gives up, or has been told why it can't be done. */
  async create(opener: Opener, request: NewFormRequest = {}): Promise<NewFormResult | undefined> {
    const options = await getNewFormOptions(opener, request);
    if (!options) return undefined;
    if (options.forms.length) {
      const result = await createFromOptions(opener, options);
      return result && { ...result, isMerge: true };
    }

    const { templateId, defaultDataSetName, taskEventId } = options.mergeOptions;
    const template = Templates.findBy("templateId", templateId);
    if (!template) return void UI.ghostMsg("Template not available."); // it has gone while the user chose
    const defaultData = nameDataSets(template.defaultData);
    const dataSet =
      defaultData.length === 1 ? defaultData[0] : defaultData.find(({ name }) => name === defaultDataSetName);
    const form = createForm(template, dataSet, {
      taskEventId,
      parentIds: [...(request.parentIds ?? [])],
      editCached: true,
    });
    return {
      isMerge: false,
      isBatchCreate: false,
      createAsParent: false,
      createRemote: false,
      form,
      forms: [form],
    };
  },
};
