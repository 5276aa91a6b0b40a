import { emptyAnswer, RequestError } from "../../base/transfer/http";
import { selectIsSignedIn } from "../store/selectors";
import { store } from "../store/store";

type Method = (...args: never[]) => unknown;

const unguarded = new WeakSet<Method>();
const writing = new WeakSet<Method>();

/** While nobody is signed in, the methods of the class do nothing and return nothing. Those that write fail. */
export function authGuard({ prototype }: { prototype: object }): void {
  for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(prototype))) {
    if (name === "constructor" || typeof value !== "function" || unguarded.has(value)) continue;
    Object.defineProperty(prototype, name, { value: guarded(value) });
  }
}

/** Leaves one method of a guarded class as it is. */
export function ignoreAuthGuard(method: Method): void {
  unguarded.add(method);
}

/** Marks a method whose caller would take doing nothing for having saved. */
export function writes(method: Method): void {
  writing.add(method);
}

function guarded(method: Method): Method {
  const isAsync = method.constructor.name === "AsyncFunction";
  return function (this: unknown, ...args) {
    if (selectIsSignedIn(store)) return method.apply(this, args);
    if (writing.has(method)) return Promise.reject(signedOut());
    return isAsync ? Promise.resolve() : undefined;
  };
}

function signedOut(): RequestError {
  return new RequestError(emptyAnswer(401, "Unauthorized"), { url: "" });
}
