import { withDefaults } from "../http/withDefaults.ts";
import type { Store } from "../store/openStore.ts";
import { noRelation } from "../templates/noRelation.ts";
import type { Form } from "./Form.ts";
import { keyMapper } from "./mergeForms.ts";

/** Tells where a field of a document that gives way lies in its successor; nothing where its value isn't taken over. */
export type SuccessorKeys = (forerunner: Form) => (key: string) => string | undefined;

/** @param targetId the relation that the successor was made by; without one, the general settings count */
export function successorKeys({ templates }: Store, templateId: string, targetId?: string): SuccessorKeys {
  return ({ content }) => {
    const [origin, target] = [content.templateId, templateId].map((id) => templates.get(id));
    const relation = targetId
      ? origin?.mergeTemplates.find((each) => each.targetId === targetId)
      : origin?.mergeSettings;
    if (!relation || !target) return (key) => key;
    return keyMapper({ ...withDefaults(relation, noRelation), action: relation.action ?? 0 }, target);
  };
}
