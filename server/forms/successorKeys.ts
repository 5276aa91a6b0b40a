import { keyMapper } from "../contents/Making.ts";
import { withDefaults } from "../http/withDefaults.ts";
import type { Form } from "../records/Form.ts";
import type { MergeRelation } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { noRelation } from "../templates/noRelation.ts";

/** What a relation takes where. */
export type FieldMap = Pick<MergeRelation, "map" | "mapAllKeys">;

/** Tells where a field of a document that gives way lies in its successor; nothing where its value isn't taken over. */
export type SuccessorKeys = (forerunner: Form) => (key: string) => string | undefined;

/**
 * @param targetId the relation that the successor was made by; without one, the general settings count
 * @param then how the relation was at that time
 */
export function successorKeys(
  { templates }: Store,
  templateId: string,
  targetId?: string,
  then?: FieldMap,
): SuccessorKeys {
  return ({ content }) => {
    const [origin, target] = [content.templateId, templateId].map((id) => templates.get(id));
    const present = targetId
      ? origin?.mergeTemplates.find((each) => each.targetId === targetId)
      : origin?.mergeSettings;
    const relation = then ?? present;
    if (!relation || !target) return (key) => key;
    return keyMapper(withDefaults(relation, noRelation), target, { takesPlace: true });
  };
}
