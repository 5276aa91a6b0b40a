import { reaction, runInAction } from "mobx";
import { Entity } from "../../base/records/Entity";
import type { BaseField } from "./BaseField";

/** Keeps a field and a member of a model alike. Returns the function that ends this. */
export function bindField(field: BaseField, model: object, member: string): () => void {
  const stopReading = reaction(
    () => Reflect.get(model, member) as unknown,
    (value) => field.setValue(value),
    { fireImmediately: true },
  );
  const stopWriting = field.on("change", (_: BaseField, value: unknown) => {
    if (model instanceof Entity) model.set({ [member]: value }, "edit");
    else runInAction(() => Reflect.set(model, member, value));
  });
  return () => {
    stopReading();
    stopWriting();
  };
}
