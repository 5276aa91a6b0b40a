import { capitalized } from "../text/strings";

/**
 * Sets a property through its setter ("setReadOnly" for "readOnly") or directly,
 * and lets the setter ignore every other value from then on.
 * @public
 */
export function lockPropertySetter(component: object, property: string, value: unknown): void {
  const name = `set${capitalized(property)}`;
  const setter: unknown = Reflect.get(component, name);

  if (!callSetter(component, setter, value)) Reflect.set(component, property, value);

  const setLocked = (next: unknown): void => {
    if (next !== value) return;
    const forward: unknown = setter ?? Reflect.get(Object.getPrototypeOf(component), name);
    if (typeof forward === "function") forward.call(component, next);
  };
  Reflect.set(component, name, setLocked);
}

function callSetter(component: object, setter: unknown, value: unknown): boolean {
  if (typeof setter !== "function") return false;
  try {
    setter.call(component, value);
    return true;
  } catch {
    return false;
  }
}
