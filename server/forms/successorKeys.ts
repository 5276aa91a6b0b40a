import { type FieldMap, keyMapper } from "../contents/Making.ts";
import type { Form } from "../records/Form.ts";
import type { Store } from "../store/openStore.ts";
import { relationOf } from "../templates/relationOf.ts";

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
    const relation = then ?? (origin && relationOf(origin, targetId));
    return relation && target ? keyMapper(relation, target, { takesPlace: true }) : (key) => key;
  };
}
