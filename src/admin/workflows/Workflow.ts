import type { EmailTask } from "../../data/workflows/EmailTask";
import type { FileHook } from "../../data/workflows/FileHook";
import type { NotificationTask } from "../../data/workflows/NotificationTask";
import type { TagTask } from "../../data/workflows/TagTask";
import type { TaskBase } from "../../data/workflows/TaskBase";
import type { TaskManagementTask } from "../../data/workflows/TaskManagementTask";
import type { TranslationTask } from "../../data/workflows/TranslationTask";
import type { Webhook } from "../../data/workflows/Webhook";
import type { Names } from "../../ui/grid/columns/Names";
import type { Icon } from "../../ui/icons";
import { tagNames, templateNames } from "../names";

type OfSomeType =
  EmailTask | FileHook | NotificationTask | TagTask | TaskManagementTask | TranslationTask | Webhook;
type FieldsOf<R> = R extends TaskBase ? keyof R["declared"] : never;

/** A workflow of any type: a column may name the fields of all of them. */
export type Workflow = TaskBase & { readonly declared: Record<FieldsOf<OfSomeType>, unknown> };

export type TargetType = "client" | "template" | "tag";

/** What workflows apply to: all documents of the company, those of a template, or those with a tag. */
export const targets: Record<TargetType, { label: string; glyph: Icon; names?: Names }> = {
  client: { label: "Global", glyph: "globe" },
  template: { label: "Templates", glyph: "copy", names: templateNames },
  tag: { label: "Tags", glyph: "tags", names: tagNames },
};
