/*
 * Lets users list, search, edit and reorder business categories. One `CategoriesList` holds the
 * state: while it has an `edited` entry the editor takes the place of the page. The page switches
 * between two grids, the usual one and one in the user's own order, and the list sends that order
 * to the server when the user is done.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { LoadFailure } from "../../embedded/controls/LoadFailure";
import { TextField } from "../../embedded/controls/TextField";
import { AppDataGrid } from "../../embedded/grid/AppDataGrid";
import type { BusinessCategory } from "../../embedded/records/taskSettings";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { checkName, FormModel } from "../controls/FormModel";
import { SettingsHeader } from "../frames/SettingsHeader";
import { useUnsavedProgress } from "../frames/UnsavedProgressContext";
import { CategoriesList, categoryKind } from "./CategoriesList";
import { type EditorProps, SettingEditor } from "./SettingEditor";
import { useSettingsList } from "./SettingsGrid";

/** The categories that the company's saved navigation filters belong to. */
export const BusinessCategoriesSettings = observer(() => {
  // The list is held above both views, so it outlasts the change from page to editor and back.
  const list = useSettingsList(() => new CategoriesList());
  if (list.edited) return <CategoryEditor {...list.edited} />;
  return <BusinessCategoriesPage list={list} />;
});

/**
 * Without the right to change categories there is neither a way to add one nor the bar for
 * reordering.
 */
const BusinessCategoriesPage = observer(({ list }: { list: CategoriesList }) => {
  const { t } = useTranslate();
  // Reordering can't begin during a search, since the order covers all categories. While the order
  // is sent, reorder mode is already off, but its grid stays, shown as loading; otherwise the rows
  // would jump back to the stored order until the store has settled.
  const { isReorderMode, isSendingOrder, search, loadState } = list;
  const title = t("business-categories.title.plural");
  // Still true while the order is being sent, and false again if the user moves everything back to
  // where it was.
  useUnsavedProgress(list.hasNewOrder);
  return (
    <>
      <SettingsHeader
        title={title}
        placeholder={t("search-field.search-by", { by: "" })}
        disabled={isReorderMode}
        onSearch={(text) => list.setSearch(text)}
        onNew={list.isReadOnly ? undefined : () => list.edit()}
      />
      {loadState === "failed" && <LoadFailure onRetry={list.retry} />}
      <div className="categories-bar" hidden={list.isReadOnly}>
        {isReorderMode ? (
          <Button onClick={() => list.sendOrder()}>{t("business-categories.button-done-label")}</Button>
        ) : (
          <Button
            look="text"
            glyph="sort"
            disabled={search !== "" || isSendingOrder}
            onClick={() => list.startReordering()}
          >
            {t("business-categories.button-reorder-label")}
          </Button>
        )}
      </div>
      <div className="categories">
        {isReorderMode || isSendingOrder ? (
          <AppDataGrid
            key="order"
            grid={list.orderGrid}
            label={title}
            loadState={isSendingOrder ? "loading" : "loaded"}
            hideFooter
            rowReordering={{ labelOf: ({ name }) => name, onRowOrderChange: (ids) => list.setOrder(ids) }}
          />
        ) : (
          <AppDataGrid grid={list.grid} label={title} loadState={loadState} hideFooter />
        )}
      </div>
    </>
  );
});

const CategoryEditor = observer((props: EditorProps<BusinessCategory>) => {
  const { t } = useTranslate();
  const field = t("business-categories.fields.name.label");
  // Built once per opened editor, so that later renders don't overwrite what has been typed.
  // Without a record the name starts empty, for a new category.
  const [form] = useState(
    () =>
      new FormModel(
        { name: props.record?.name ?? "" },
        ({ name }) => ({ name: checkName(name, field) }),
        Boolean(props.record),
      ),
  );
  // The form's only value is `name`, which is a field of the record already, so `toRecord` hands
  // the values on unchanged.
  return (
    <SettingEditor kind={categoryKind} form={form} toRecord={(values) => values} {...props}>
      <div className="form-fields setting-fields">
        <TextField label={`${field}*`} autoFocus {...form.field("name")} />
      </div>
    </SettingEditor>
  );
});
