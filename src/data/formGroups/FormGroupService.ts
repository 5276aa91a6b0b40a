import { Request } from "../../core/requests/Request";

/** Puts documents into groups. The document's own list of them is the caller's business. */
export const FormGroupService = {
  add: (formId: string, formGroupId: string) => Request.send("POST", pathOf(formId, formGroupId)),
  remove: (formId: string, formGroupId: string) => Request.delete(pathOf(formId, formGroupId)),
};

function pathOf(formId: string, formGroupId: string): string {
  return `form/${encodeURIComponent(formId)}/group/${encodeURIComponent(formGroupId)}`;
}
