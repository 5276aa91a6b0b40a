import { Entity, type RecordSettings } from "./Entity";
import type { Derived, Field } from "./fields";
import type { FieldTable } from "./fieldTable";

// biome-ignore lint/suspicious/noExplicitAny: a field accepts and gives its own type, which no wider one can name
type Any = any;
type AnyField = Field<Any> | Derived<Any>;

type StoredValues<F> = {
  [K in keyof F as F[K] extends Field<Any> ? K : never]: F[K] extends Field<infer T> ? T : never;
};
type DerivedValues<F> = {
  readonly [K in keyof F as F[K] extends Derived<Any> ? K : never]: F[K] extends Derived<infer T> ? T : never;
};

/** A class of records: its fields are readable without an instance. */
export interface RecordClass<R extends Entity = Entity> {
  new (data?: Any): R;
  readonly fields: FieldTable;
  readonly settings: RecordSettings;
}

type Defined<F, Base extends RecordClass> = {
  new (
    data?: Partial<StoredValues<F>> & ConstructorParameters<Base>[0],
  ): InstanceType<Base> &
    StoredValues<F> &
    DerivedValues<F> & { readonly settable: Partial<StoredValues<F>>; readonly declared: F };
  readonly fields: F & Base["fields"];
  readonly settings: RecordSettings;
};

/**
 * Declares a class of records from its fields, in their order.
 *
 *     class Tag extends record({ tagId: text(), name: text("") }, { id: "tagId" }) {}
 *
 * `Base` hands its fields and settings on.
 */
export function record<F extends Record<string, AnyField>, Base extends RecordClass = typeof Entity>(
  fields: F,
  settings: Partial<RecordSettings> = {},
  Base: Base = Entity as unknown as Base,
): Defined<F, Base> {
  class Declared extends (Base as unknown as typeof Entity) {
    static override readonly fields = { ...Base.fields, ...(fields as unknown as FieldTable) };
    static override readonly settings = { ...Base.settings, ...settings };
  }
  for (const name of Object.keys(fields)) defineProperty(Declared.prototype, name, "derive" in fields[name]);
  return Declared as unknown as Defined<F, Base>;
}

function defineProperty(prototype: Entity, name: string, readOnly: boolean): void {
  Object.defineProperty(prototype, name, {
    configurable: true,
    get(this: Entity) {
      return this.get(name);
    },
    set: readOnly
      ? undefined
      : function (this: Entity, value: unknown) {
          this.setByName({ [name]: value });
        },
  });
}
