import type { Component } from "../Component";
import type { Settings } from "./Configurable";

/** The types of components by name. Each module that registers one adds it here, for the compiler. */
// biome-ignore lint/suspicious/noEmptyInterface: it is filled by declaration merging
export interface ComponentTypes {}

/** A component of a registered type. */
export type ComponentOf<Type extends keyof ComponentTypes> = ComponentTypes[Type] extends new (
  ...args: never[]
) => infer Instance
  ? Instance & Component
  : never;

/** The settings that a registered type declares. */
export type SettingsOf<Type extends keyof ComponentTypes> = ComponentTypes[Type] extends {
  defaults: infer Defaults;
}
  ? { readonly [Name in keyof Defaults as string extends Name ? never : Name]?: Defaults[Name] }
  : never;

export interface ComponentClass<C extends Component = Component> {
  new (type: string, settings: Readonly<Settings>, owner?: Component): C;
  readonly defaults: Settings;
  readonly isFormField: boolean;
}

const types = new Map<string, ComponentClass>();

/** Gives a class the name by which templates and screens ask for it. */
export function registerType(name: string, Class: ComponentClass): void {
  types.set(name, Class);
}

/** The class registered under a name: what it says of itself can be read without an instance. */
export function typeOf(name: string): ComponentClass | undefined {
  return types.get(name);
}
