import { AsyncLocalStorage } from "node:async_hooks";

/** The request that makes the server work. */
export interface Cause {
  /** Who has sent it. */
  userId: string;
  /** Tells the operator what it was, and nothing that is secret. */
  title: string;
  /** The same when it is sent again. */
  key: string;
}

const present = new AsyncLocalStorage<Cause | undefined>();

/** Does work that a request has caused. All that follows from it, later and in portions, is known to have that cause. */
export function causedBy<R>(cause: Cause | undefined, work: () => R): R {
  return present.run(cause, work);
}

/** Nothing for what the server does by itself, such as at its start. */
export function presentCause(): Cause | undefined {
  return present.getStore();
}
