import { Const } from "../../src/base/reference/Const.ts";
import { keyMapper } from "../contents/Making.ts";
import { without } from "../contents/without.ts";
import { withDefaults } from "../http/withDefaults.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { companiesOf } from "../store/FormTable.ts";
import { noRelation } from "../templates/relationOf.ts";
import type { FormAccess } from "./FormAccess.ts";
import { comesToLight, sightsAt } from "./Sight.ts";

/**
 * What of a document its reader may paste into another: nothing that this would show to companies from which it is hidden.
 * Its files are noted: the reader may no longer see them when the other document comes back.
 */
export function copiedInto(target: Form, source: Form, access: FormAccess): FormContent {
  const { store, caller } = access;
  const copied = copiedFrom(source, target, access);
  const { pasted } = target;
  const files = [...(pasted?.[caller.userId] ?? []), ...copied.files.flatMap(({ fileId }) => fileId ?? [])];
  if (files.length)
    store.forms.change(target, { pasted: { ...pasted, [caller.userId]: [...new Set(files)] } });
  return copied;
}

function copiedFrom(source: Form, target: Form, { store, caller }: FormAccess): FormContent {
  const [from, to] = [source, target].map(({ content }) => store.templates.get(content.templateId));
  const relation = from?.mergeTemplates.find(
    ({ templateId, action }) => templateId === to?.templateId && (action ?? 0) & Const.MERGE_ACTION_POPULATE,
  );
  if (!to || !relation) return source.content;
  const mapKey = keyMapper(withDefaults(relation, noRelation), to);
  const others = companiesOf(target).filter((tenantId) => tenantId !== caller.tenantId);
  const sights = sightsAt(store, others, [source], target.content);
  return without(source.content, (key) => comesToLight(sights, key, mapKey(key)));
}
