/*
 * Locks a button as disabled when the window that its type needs isn't registered, except in
 * design mode.
 */
import type { Component } from "../../../ui/Component";
import { hasScreen } from "../../../ui/screens";
import type { OpenForm } from "../OpenForm";

type Alias = Parameters<typeof hasScreen>[0];

/** The windows that buttons can't do without. */
const screens: Readonly<Record<string, (button: Component) => Alias | undefined>> = {
  mergeform: () => "vexo-newform",
  invitepartner: () => "vexo-invite-partner",
  "vexo-formlink": (link) => (link.get("linkType") === "dataview" ? "vexo-dataview-grid" : undefined),
};

/** Disables a button whose window doesn't exist. */
export function disableWithoutScreen(form: OpenForm, button: Component): void {
  // Types without an entry, and links that open documents, give no alias and stay as they are.
  const alias = screens[button.type]?.(button);
  if (alias && form.mode !== "design" && !hasScreen(alias)) button.lock({ disabled: true });
}
