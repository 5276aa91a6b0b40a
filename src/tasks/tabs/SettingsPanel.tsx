/*
 * Shows the embedded settings page while its tab is active and the user has signed in. The base
 * class watches the active tab and reports through setHasPage and deactivate, which are overridden
 * here to fetch templates on arrival and drop the page on leaving.
 */
import { reportFailure } from "../../base/events/reportFailure";
import { EmbeddedHost } from "../../core/embedding/EmbeddedHost";
import { SessionWatch } from "../../core/session/SessionWatch";
import { ResourceService } from "../../data/resources/ResourceService";
import { type AnyController, view } from "../../ui/screens";
import type { SettingsMenuKey } from "../screens";
import { AbstractEmbeddedTabViewController } from "./AbstractEmbeddedTabViewController";

/** The settings tab. Its page is built anew on every visit. */
class SettingsPanelController extends AbstractEmbeddedTabViewController {
  protected readonly alias = "vexo-settings-panel";

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    // Must stay in the constructor's body, after alias has its value: following reacts at once and
    // compares alias with the active tab.
    this.followTabs();
  }

  setActiveMenuItem = (key: SettingsMenuKey): void => this.setInherited("activeMenuItem", key);

  /** A signed-out user has no features, but an open editor must outlast the end of the session. */
  get featuresEnabled() {
    // While signed in, the inherited flag decides alone. Signed out, the second operand makes it
    // true.
    return {
      isTaskManagementEnabled: this.inherited("enableTaskManagement") || !this.inherited("userIsLoggedIn"),
    };
  }

  protected override setHasPage(hasPage: boolean): void {
    // Not awaited: the page appears without waiting for the templates, and a failure is merely
    // reported.
    if (hasPage) ResourceService.syncTemplates().catch(reportFailure); // task types offer them
    super.setHasPage(hasPage);
  }

  protected override deactivate(): void {
    this.setHasPage(false);
  }
}

export default view(SettingsPanelController, (tab: SettingsPanelController) => {
  if (!tab.hasPage) return null;
  return (
    <SessionWatch>
      <EmbeddedHost
        key={tab.pageKey}
        componentName="VexoSettingsPage"
        props={{
          activeMenuItem: tab.inherited("activeMenuItem") ?? "TASK_TYPES_SETTINGS",
          onActiveMenuItemChange: tab.setActiveMenuItem,
          featuresEnabled: tab.featuresEnabled,
          setOnBeforeTabChange: tab.setBeforeTabChangeCallback,
        }}
      />
    </SessionWatch>
  );
});
