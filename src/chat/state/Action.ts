import { isPlain } from "../../base/values/copyDeep";
import type { Operation } from "./Operation";

/** An item of a collection, or a plain value itself. */
export type Item<Value> = Value extends readonly (infer Member)[] ? Member : Value;

/** By key, the listeners for writes (with the value) and removals (without). They run within the same operation. */
export type Listeners<Paths> = {
  [Key in keyof Paths]?: (operation: Operation<Paths>, value: Item<Paths[Key]> | undefined) => void;
};

/** How the values of one key are written. */
export class Action<Paths, Value = unknown> {
  readonly listeners: Listeners<Paths> = {};

  /** The id under which an item is kept. */
  getId(_value: Value): string | undefined {
    return undefined;
  }

  /** Returns what is stored in place of `held`, or null to refuse the value. */
  prepare(value: Value, held: Value | undefined): Value | null {
    return copyChanged(value, held);
  }

  /** Writes what the stored value carries for other keys. */
  spread(_operation: Operation<Paths>, _stored: Value, _held: Value | undefined): void {}
}

/** A deep copy, but for what was taken from the held value: that is shared, and so known to be unchanged. */
function copyChanged<T>(value: T, held: unknown): T;
function copyChanged(value: unknown, held: unknown): unknown {
  if (value === held) return value;
  const before = (held ?? {}) as Record<string, unknown>;
  if (Array.isArray(value)) return value.map((member, index) => copyChanged(member, before[index]));
  if (!isPlain(value)) return value;
  const copy: Record<string, unknown> = { ...value };
  for (const name in copy)
    if (typeof copy[name] === "object") copy[name] = copyChanged(copy[name], before[name]);
  return copy;
}
