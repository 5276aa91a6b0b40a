import type { View } from "./view";

/**
 * What every screen takes and answers, by its alias. Each area adds its own in its `screens.ts`:
 * `declare module "../ui/screens/directory" { interface Screens { … } }`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: only an interface can be added to
export interface Screens {}

export type Alias = keyof Screens;
export type Inputs<A extends Alias> = Screens[A]["inputs"];
export type Answer<A extends Alias> = Screens[A]["answer"];

/** The screens of code packages, which are delivered apart from the application. */
export type PackageAlias = Extract<Alias, `vexo-pkg-${string}`>;

/** How the code of screens is loaded. */
export type Directory = { [A in Alias]?: () => Promise<{ default: View<Inputs<A>, Answer<A>> }> };

let directory: Directory = {};

export function setDirectory(screens: Directory): void {
  directory = screens;
}

/** Whether this installation has the package. */
export function hasPackage(alias: PackageAlias): boolean {
  return alias in directory;
}

export async function loadScreen<A extends Alias>(alias: A): Promise<View<Inputs<A>, Answer<A>>> {
  const load = directory[alias];
  if (!load) throw new Error(`There is no screen "${alias}".`);
  return (await load()).default;
}
