/*
 * Supplies what the shared settings pieces need for task statuses: how they are stored, the grid's
 * columns, and an editor with a name and a color. The component makes one SettingsList and draws
 * either the editor or the grid, depending on whether the list has an edited record. Colors are
 * stored as values, not as accent names, so the helpers at the end turn them into a swatch and a
 * readable label.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import type { FieldProps } from "../../embedded/controls/ControlledField";
import { type Option, SelectField } from "../../embedded/controls/SelectField";
import { TextField } from "../../embedded/controls/TextField";
import { type DataColumn, textOperators } from "../../embedded/grid/DataColumn";
import type { TaskStatus } from "../../embedded/records/taskSettings";
import { service } from "../../embedded/services";
import { selectTaskStatuses } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate, useTranslate } from "../../embedded/translations/useTranslate";
import { accentColorLabel } from "../../ui/theme/accentColorLabel";
import { accents } from "../../ui/theme/accents";
import { accentColorKey, StatusChip } from "../controls/chips";
import { checkName, FormModel } from "../controls/FormModel";
import { type EditorProps, SettingEditor } from "./SettingEditor";
import type { SettingKind } from "./SettingKind";
import { SettingsGrid, useSettingsList } from "./SettingsGrid";
import { SettingsList } from "./SettingsList";

const LONGEST_NAME = 40;
/**
 * The main shades, which are the values the color field offers and the test for whether a stored
 * color is an accent.
 */
const accentColors = Object.values(accents).map(({ main }) => main);

const kind: SettingKind<TaskStatus> = {
  texts: "task-statuses",
  load: () => service("ITaskStatusService").loadTaskStatuses(true),
  create: (status, key) => service("ITaskStatusService").createTaskStatus(status, key),
  update: (status, before) => service("ITaskStatusService").updateTaskStatus(status, before),
  remove: (status) => service("ITaskStatusService").removeTaskStatus(status),
};

/** The states that tasks can be in. Each task type picks its own from them. */
export const TaskStatusesSettings = observer(() => {
  const { t } = useTranslate();
  const list = useSettingsList(
    () =>
      new SettingsList({
        kind,
        // A function, so that the grid's rows are read from the store anew instead of being fixed
        // when the list is made.
        records: () => selectTaskStatuses(store),
        columns: columns(),
        rowHeight: 52,
      }),
  );
  // The list outlives the change between grid and editor, so its loading goes on while a status is
  // edited.
  if (list.edited) return <TaskStatusEditor {...list.edited} />;
  return <SettingsGrid list={list} title={t("task-statuses.title.plural")} />;
});

const TaskStatusEditor = observer((props: EditorProps<TaskStatus>) => {
  const { t } = useTranslate();
  const field = t("task-statuses.fields.name.label");
  // Made once from the record as it was on opening, so a reload in the background doesn't
  // overwrite what is being typed. A new status starts with an empty name and the default accent,
  // and a record without a color gets that accent, too.
  const [form] = useState(() => {
    const { name = "", color = accents.default.main } = props.record ?? {};
    return new FormModel(
      { name, color },
      (values) => ({ name: checkName(values.name, field, LONGEST_NAME) }),
      Boolean(props.record),
    );
  });
  // The form's values already have the shape of a new status, so they pass through unchanged. The
  // spread brings the record and the way back to the grid.
  return (
    <SettingEditor kind={kind} form={form} toRecord={(values) => values} {...props}>
      <div className="form-fields setting-fields">
        <TextField
          label={`${field}*`}
          placeholder={t("task-statuses.fields.name.placeholder")}
          autoFocus
          {...form.field("name")}
        />
        <ColorSelectField
          label={t("task-statuses.fields.color.label")}
          placeholder={t("task-statuses.fields.color.placeholder")}
          {...form.field("color")}
        />
      </div>
    </SettingEditor>
  );
});

/**
 * Called while the list is being made, outside the drawing of a grid, hence translate in place of
 * the hook.
 */
function columns(): DataColumn<TaskStatus>[] {
  const nameOf = ({ name }: TaskStatus) => name;
  return [
    {
      field: "name",
      headerName: translate("task-statuses.columns.name.title"),
      width: 188,
      value: nameOf,
      operators: textOperators(nameOf),
    },
    {
      field: "color",
      headerName: translate("task-statuses.columns.color.title"),
      width: 188,
      render: ({ color }) => color && <NamedColor color={color} />,
    },
    {
      field: "preview",
      headerName: translate("task-statuses.columns.preview.title"),
      minWidth: 188,
      flex: 1,
      // Shows the status as a chip with its own name. Without a color the cell stays empty.
      render: ({ name, color }) => color && <StatusChip color={accentColorKey(color)} label={name} />,
    },
  ];
}

/** Picks the main shade of an accent. A stored color that is none is shown as it is. */
function ColorSelectField(props: FieldProps<string>) {
  // If "#123456" is stored and no accent has it as its main shade, an option with that value and
  // label is added, so the field can show it. It is marked hidden, as it is not meant as a choice.
  // The comparison is exact, so a different case counts as another color.
  const own =
    props.value && !accentColors.includes(props.value) ? [{ ...optionOf(props.value), hidden: true }] : [];
  return <SelectField options={[...accentColors.map(optionOf), ...own]} {...props} />;
}

/** A color's swatch, followed by its name. */
function NamedColor({ color }: { color: string }) {
  return (
    <span className="with-icon">
      <ColorSwatch backgroundColor={color} />
      {nameOf(color)}
    </span>
  );
}

function ColorSwatch({ backgroundColor }: { backgroundColor: string }) {
  return <span className="color-swatch" style={{ backgroundColor }} />;
}

function optionOf(color: string): Option {
  return { value: color, label: nameOf(color), content: <NamedColor color={color} /> };
}

function nameOf(color: string): string {
  // The key is looked up just for known shades. Any other color is its own name.
  return accentColors.includes(color) ? accentColorLabel(accentColorKey(color)) : color;
}
