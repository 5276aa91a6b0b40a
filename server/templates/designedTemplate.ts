import type { ApiRequest } from "../http/Api.ts";
import { ownItem } from "../http/ownItems.ts";
import type { Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";

/** The template of the caller's company that a designer's request names. */
export function designedTemplate({ templates }: Store, { caller, params }: ApiRequest): Template {
  caller.mustHave("TemplateDesign");
  return ownItem(templates, caller, params.templateId, "template");
}
