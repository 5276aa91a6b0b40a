/*
 * Draws the list view of a settings page and ties the list's loading to the time it is mounted.
 * The header's search and its button for a new record change the SettingsList, and the observer
 * redraws from it. A failed load adds a notice that can start the load again.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { LoadFailure } from "../../embedded/controls/LoadFailure";
import { AppDataGrid } from "../../embedded/grid/AppDataGrid";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { SettingsHeader } from "../frames/SettingsHeader";
import type { Setting } from "./SettingKind";
import type { SettingsList } from "./SettingsList";

/** Makes the list of a settings page, which loads as long as the page is drawn. */
export function useSettingsList<List extends { start(): () => void }>(create: () => List): List {
  // Passed as an initializer, so redraws keep the first list with its search and its open editor.
  const [list] = useState(create);
  useEffect(() => list.start(), [list]);
  return list;
}

export const SettingsGrid = observer(function SettingsGrid<T extends Setting>(props: {
  list: SettingsList<T>;
  title: string;
}) {
  const { list, title } = props;
  const { t } = useTranslate();
  const by = t("settings.task-settings.task-types.name").toLowerCase();
  return (
    <>
      <SettingsHeader
        title={title}
        placeholder={t("search-field.search-by", { by })}
        onSearch={(text) => list.setSearch(text)}
        onNew={() => list.edit()}
      />
      {list.loadState === "failed" && <LoadFailure onRetry={list.retry} />}
      <AppDataGrid grid={list.grid} label={title} loadState={list.loadState} hideFooter />
    </>
  );
});
