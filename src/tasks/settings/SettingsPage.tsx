/*
 * Shows one of three settings pages beside a menu, and guards the way from one to another. The
 * page asked for comes from outside, while the page shown is state of its own, which follows after
 * the leave check agrees. A click in the menu merely reports a wish to the owner, so it takes the
 * same path as a change from outside. Editors report unsaved changes through the context that both
 * share.
 */
import { useCallback, useContext, useEffect, useState } from "react";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Glyph } from "../../ui/Glyph";
import type { Icon } from "../../ui/icons";
import { DrawerLayout } from "../frames/DrawerLayout";
import { showConfirmDialog } from "../frames/showConfirmDialog";
import { SectionMenu } from "../frames/TitledList";
import { UnsavedProgressContext, UnsavedProgressProvider } from "../frames/UnsavedProgressContext";
import type { SettingsMenuKey } from "../screens";
import { BusinessCategoriesSettings } from "./BusinessCategoriesSettings";
import "./settings.css";
import { TaskStatusesSettings } from "./TaskStatusesSettings";
import { TaskTypesSettings } from "./TaskTypesSettings";

export interface SettingsPageProps {
  /** The page that is asked for. It is shown once nothing would be lost, or the user has agreed to that. */
  activeMenuItem: SettingsMenuKey;
  onActiveMenuItemChange(key: SettingsMenuKey): void;
  featuresEnabled: { isTaskManagementEnabled: boolean };
  /** Takes the question that is asked before another tab is shown. */
  setOnBeforeTabChange(mayLeave: () => Promise<boolean>): void;
}

export function SettingsPage(props: SettingsPageProps) {
  // The provider has to be above Settings, which reads the context itself through useLeaveCheck.
  return (
    <UnsavedProgressProvider>
      <Settings {...props} />
    </UnsavedProgressProvider>
  );
}

function Settings({
  activeMenuItem,
  onActiveMenuItemChange,
  featuresEnabled,
  setOnBeforeTabChange,
}: SettingsPageProps) {
  const { t } = useTranslate();
  const { isTaskManagementEnabled: hasTasks } = featuresEnabled;
  const [shown, setShown] = useState(activeMenuItem);
  const confirmLeave = useLeaveCheck();
  // The check is a new function whenever the unsaved state changes, and is handed over again then,
  // so the portal doesn't ask with an outdated answer.
  useEffect(() => setOnBeforeTabChange(confirmLeave), [setOnBeforeTabChange, confirmLeave]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new wish is asked about once
  useEffect(() => {
    if (activeMenuItem === shown) return;
    // A refusal sets the owner's choice back to the page still shown. That runs this effect once
    // more, which then ends at the comparison above.
    void confirmLeave().then((agrees) => (agrees ? setShown(activeMenuItem) : onActiveMenuItemChange(shown)));
  }, [activeMenuItem]);

  const item = (id: SettingsMenuKey, text: string, icon: Icon) => ({
    id,
    text,
    startAdornment: <Glyph code={icon} />,
    selected: id === shown,
    // Leaves the shown page alone: it changes when the wish comes back as activeMenuItem and
    // nothing stands against it.
    onClick: () => onActiveMenuItemChange(id),
  });
  const menu = (
    <>
      <SectionMenu
        title={t("settings.task-settings.title")}
        hidden={!hasTasks}
        menuItems={[
          item("TASK_TYPES_SETTINGS", t("task-types.title.plural"), "list-check"),
          item("TASK_STATUSES_SETTINGS", t("task-statuses.title.plural"), "bars-progress"),
        ]}
      />
      <SectionMenu
        title={t("settings.application-settings.title")}
        menuItems={[item("BUSINESS_CATEGORIES_SETTINGS", t("business-categories.title.plural"), "folder")]}
      />
    </>
  );
  return (
    <div className="embedded-page">
      <DrawerLayout drawerSide="left" drawerContent={menu}>
        {shown === "TASK_TYPES_SETTINGS" && hasTasks && <TaskTypesSettings />}
        {shown === "TASK_STATUSES_SETTINGS" && hasTasks && <TaskStatusesSettings />}
        {shown === "BUSINESS_CATEGORIES_SETTINGS" && <BusinessCategoriesSettings />}
      </DrawerLayout>
    </div>
  );
}

function useLeaveCheck(): () => Promise<boolean> {
  const { t } = useTranslate();
  const { hasUnsavedProgress } = useContext(UnsavedProgressContext);
  // Kept the same between redraws, as the effect that hands it over would otherwise run after each
  // of them. Without unsaved progress it agrees without a dialog.
  return useCallback(
    async () =>
      !hasUnsavedProgress ||
      showConfirmDialog({
        title: t("action-title.cancel-edit"),
        content: t("action-description.unsaved-progress"),
        primaryAction: t("action-button-label.yes-cancel"),
        secondaryAction: t("action-button-label.keep-editing"),
      }),
    [hasUnsavedProgress, t],
  );
}
