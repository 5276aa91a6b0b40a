import { timestamp } from "../../base/dates/times";
import type { Template } from "../templates/Template";
import { Form } from "./Form";
import { Forms } from "./Forms";

/** Makes a new document of a template on this device, open to be filled in. */
export function createForm({ templateId, defaultData }: Template, defaultDataSetName?: string): Form {
  const dataSet = defaultData.find(({ name }) => name === defaultDataSetName);
  const form = new Form({
    templateId,
    sortDate: timestamp(),
    data: (dataSet?.data ?? []).map((entry) => ({ ...entry })),
    dirty: true,
    valid: false,
    phantom: true,
    editCached: true,
  });
  Forms.add(form);
  return form;
}
