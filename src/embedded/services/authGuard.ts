import { selectIsSignedIn } from "../store/selectors";
import { store } from "../store/store";

type Method = (...args: never[]) => unknown;

const unguarded = new WeakSet<Method>();

/** While nobody is signed in, the methods of the class do nothing and return nothing. */
export function authGuard({ prototype }: { prototype: object }): void {
  for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(prototype))) {
    if (name === "constructor" || typeof value !== "function" || unguarded.has(value)) continue;
    Object.defineProperty(prototype, name, { value: guarded(value) });
  }
}

/** Leaves one method of a guarded class as it is. Those that write wait for the sign-in, as all requests do. */
export function ignoreAuthGuard(method: Method): void {
  unguarded.add(method);
}

function guarded(method: Method): Method {
  const isAsync = method.constructor.name === "AsyncFunction";
  return function (this: unknown, ...args) {
    if (selectIsSignedIn(store)) return method.apply(this, args);
    return isAsync ? Promise.resolve() : undefined;
  };
}
