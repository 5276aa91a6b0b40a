import { loaded } from "../../base/records/records";
import type { FileRef } from "../files/FileRef";
import { Template } from "./Template";

/** A template as the server answers it. */
export interface ServerTemplate {
  templateId: string;
  files?: FileRef[];
  [member: string]: unknown;
}

/** All fields of it as the device's copy holds them, but for those that are the device's own. */
export function valuesOf(template: ServerTemplate): Record<string, unknown> {
  const { id, phantom, dirty, ...values } = loaded(Template, template).getData();
  return values;
}
