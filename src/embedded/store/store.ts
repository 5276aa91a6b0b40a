import { compareStructural, reaction } from "mobx";
import { CurrentUserSlice } from "./CurrentUserSlice";
import { LocalFormsSlice } from "./LocalFormsSlice";
import { TemplatesSlice } from "./TemplatesSlice";

/** Everything that the embedded pages know. The main layer pushes in what it holds itself. */
export const store = {
  currentUser: new CurrentUserSlice(),
  localForms: new LocalFormsSlice(),
  templates: new TemplatesSlice(),
};

export type Store = typeof store;

/** Forgets everything, so that the next user sees nothing of the last one's. */
export function resetStore(): void {
  for (const slice of Object.values(store)) slice.reset();
}

/** Tells the present value, unless there is none, and then each one that differs. Answers how to end it. */
export function subscribeToSelector<T>(
  selector: (state: Store) => T,
  callback: (value: T) => void,
): () => void {
  let last: T | undefined;
  const tell = (value: T) => {
    if (compareStructural(value, last)) return;
    last = value;
    callback(value);
  };
  return reaction(() => selector(store), tell, { fireImmediately: true });
}
