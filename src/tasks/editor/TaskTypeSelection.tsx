/*
 * Lets the user pick a task type from a searchable list, or explains why the list is empty. The
 * editor's typeChoice holds the search text, the selection and the types to show; the list writes
 * to it through select and setSearch, and as observers both components render again when what they
 * read from it changes. Only the loading flag is local. The message takes the place of the entries
 * once loading is over and nothing is left to show.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { LoadingOverlay } from "../../embedded/controls/LoadingOverlay";
import { dispatchPageEvent } from "../../embedded/EventName";
import { selectTaskTypes } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { SearchField } from "../../ui/fields/SearchField";
import { TaskTypeIcon } from "../controls/TaskTypeIcons";
import { TitledList } from "../frames/TitledList";
import type { TaskEditorModel } from "./TaskEditorModel";

/**
 * Maps each noTypesReason to the last part of its translation key, so a new reason needs an entry
 * here.
 */
const messages = {
  "ask-administrator": "no-available-task-type-message",
  configure: "configure-task-types",
  search: "no-matching-search-task-type-message",
  "selected-forms": "no-available-task-type-message-for-forms",
  "needs-forms": "create-tasks-from-portal",
} as const;

export const TaskTypeSelection = observer(({ editor }: { editor: TaskEditorModel }) => {
  const { t } = useTranslate();
  const { typeChoice: choice } = editor;
  const [isLoaded, setIsLoaded] = useState(false);
  // finally runs after a failed load, too, so that the overlay gives way to a message instead of
  // staying. void keeps the promise from being returned to React, which expects a cleanup function
  // or nothing.
  useEffect(() => void editor.loadTypes().finally(() => setIsLoaded(true)), [editor]);
  // Types that the store already holds are shown at once, without an overlay, while they are
  // loaded again.
  const isLoading = !isLoaded && !selectTaskTypes(store).length;
  // One type with an icon is enough to give every entry an adornment; with none, the false value
  // makes TitledList leave out the icon's place.
  const hasIcons = choice.shown.some(({ icon }) => icon);
  return (
    <div className="task-type-selection">
      <TitledList
        heading={t("tasks.task-type-selection.select-task-type-title")}
        itemList={choice.shown.map(({ id, name, icon }) => ({
          id,
          text: name,
          startAdornment: hasIcons && <TaskTypeIcon icon={icon} />,
          selected: id === choice.selectedId,
          onClick: () => choice.select(id),
        }))}
      >
        <SearchField
          autoFocus
          hint={t("tasks.task-type-selection.search-field-placeholder")}
          disabled={!isLoading && !choice.available.length}
          onSearch={(text) => choice.setSearch(text)}
        />
      </TitledList>
      {isLoading && <LoadingOverlay hideBackdrop />}
      {!isLoading && !choice.shown.length && <TaskTypeSelectionMessage editor={editor} />}
    </div>
  );
});

const TaskTypeSelectionMessage = observer(({ editor }: { editor: TaskEditorModel }) => {
  const { t } = useTranslate();
  const { hasMixedTemplates, noTypesReason, search } = editor.typeChoice;
  // Comes before the reasons: templates that don't go together get their own message, whatever was
  // searched for.
  if (hasMixedTemplates) return <p>{t("tasks.task-type-selection.single-origin-template-message")}</p>;
  const goToSettings = () => {
    editor.close();
    dispatchPageEvent("goToSettingsPage", { activeMenuItem: "TASK_TYPES_SETTINGS" });
  };
  return (
    <p>
      {t(`tasks.task-type-selection.${messages[noTypesReason]}`, { searchTerm: search })}{" "}
      {noTypesReason === "configure" && (
        <button type="button" className="inline-link" onClick={goToSettings}>
          {t("tasks.task-type-selection.task-types-settings")}
        </button>
      )}
    </p>
  );
});
