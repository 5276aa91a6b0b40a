/*
 * Turns the portal's current state into a table of its tabs, with a label, a visibility and the
 * content for each alias. The list of aliases sets the order and, through the type derived from
 * it, the keys the table must have. The table is built anew on each call, so labels and visibility
 * reflect the model at that moment.
 */
import type { ReactNode } from "react";
import { Account, type LoginOptions } from "../core/session/Account";
import { inProgress } from "../data/documents/inProgress";
import { hasPackage, Screen } from "../ui/screens";
import type { PortalController } from "./PortalController";
import { RemoteForms } from "./remoteforms/RemoteForms";

/** The portal's tabs, in their order. */
export const tabAliases = [
  "vexo-portal-taskmanagement",
  "vexo-portal-remoteforms",
  "vexo-portal-localforms",
  "vexo-portal-embeddedbi",
  "vexo-portal-templates",
  "vexo-portal-orvane",
  "vexo-settings-panel",
] as const;

/**
 * An alias added to the list without an entry in portalTabs is a type error, because the result is
 * a Record over this union.
 */
export type TabAlias = (typeof tabAliases)[number];

export interface PortalTab {
  text: string;
  /** Whether the tab has a button. A tab whose screen this installation lacks has none. */
  isShown: boolean | undefined;
  /**
   * Creating these elements mounts nothing; a screen comes to life only when its element is
   * rendered.
   */
  content: ReactNode;
}

/** What each tab is called, when it is offered, and what it shows. */
export function portalTabs(portal: PortalController): Record<TabAlias, PortalTab> {
  const { model } = portal;
  // With 3 local forms the label ends in "(3)" and the tab is shown; with 0 it is hidden.
  const { localFormsCount } = model;
  const isSmall = portal.inherited("isSmallScreen");
  // Stricter than not being small: a mobile device with a large screen can have Insights, which
  // asks only for the size, but not Tasks.
  const isDesk = !isSmall && !portal.inherited("isMobileDevice");
  return {
    "vexo-portal-taskmanagement": {
      text: "Tasks",
      isShown: portal.inherited("enableTaskManagement") && isDesk,
      content: <Screen alias="vexo-portal-taskmanagement" inputs={undefined} parent={portal} />,
    },
    "vexo-portal-remoteforms": {
      text: "Portal",
      isShown: true,
      content: <RemoteForms browser={portal.browser} />,
    },
    "vexo-portal-localforms": {
      text: `${inProgress()} (${localFormsCount})`,
      isShown: localFormsCount > 0,
      content: <Screen alias="vexo-portal-localforms" inputs={undefined} parent={portal} />,
    },
    "vexo-portal-embeddedbi": {
      text: "Insights",
      isShown: portal.inherited("enableEmbeddedBi") && !isSmall,
      content: <Screen alias="vexo-portal-embeddedbi" inputs={undefined} parent={portal} />,
    },
    "vexo-portal-templates": {
      text: "Templates",
      isShown: portal.inherited("enableTemplates") && model.editMode && !isSmall,
      content: <Screen alias="vexo-portal-templates" inputs={undefined} parent={portal} />,
    },
    "vexo-portal-orvane": {
      text: "Orvane",
      isShown: portal.inherited("enableKryl") && isDesk,
      content: hasPackage("vexo-pkg-kryl") ? (
        <Screen alias="vexo-pkg-kryl" inputs={{ requestLogin }} parent={portal} />
      ) : (
        <div className="vexo-illustrated-placeholder">
          <h2 className="header">Orvane is not installed</h2>
          <p className="sub-header">This module for product compliance guidance is delivered separately.</p>
        </div>
      ),
    },
    // The menu of tools leads to this tab, whose button is there only while the tab is shown.
    "vexo-settings-panel": {
      text: "Settings",
      isShown: isDesk && model.activeTab === "vexo-settings-panel",
      content: <Screen alias="vexo-settings-panel" inputs={undefined} parent={portal} />,
    },
  };
}

/**
 * Handed to the Orvane screen as an input, so that it can ask for a sign-in; what ensureLogin
 * returns is dropped.
 */
function requestLogin(options: LoginOptions): void {
  Account.ensureLogin(options);
}
