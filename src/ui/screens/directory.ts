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

/** How each screen's code is loaded. A screen that is declared but not built has no entry. */
export type Directory = { [A in Alias]?: () => Promise<{ default: View<Inputs<A>, Answer<A>> }> };

let directory: Directory = {};

export function setDirectory(screens: Directory): void {
  directory = screens;
}

/** Whether a screen can be opened: what isn't built yet is offered nowhere. */
export function hasScreen(alias: Alias): boolean {
  return alias in directory;
}

export async function loadScreen<A extends Alias>(alias: A): Promise<View<Inputs<A>, Answer<A>>> {
  const load = directory[alias];
  if (!load) throw new Error(`There is no screen "${alias}" yet.`);
  return (await load()).default;
}
