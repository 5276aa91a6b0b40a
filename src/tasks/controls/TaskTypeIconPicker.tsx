/*
 * Lets the user pick the icon of a task type: a button shows the chosen icon or the placeholder,
 * and a click opens a menu of the icons in TaskTypeIcons. Picking an entry hands its key to
 * onChange. The picker keeps no copy of the value, so the parent has to pass the new one back.
 */
import { useId, useState } from "react";
import type { FieldProps } from "../../embedded/controls/ControlledField";
import { Glyph } from "../../ui/Glyph";
import { Menu } from "../../ui/menus/Menu";
import { accentColorLabel } from "../../ui/theme/accentColorLabel";
import "./controls.css";
import { TaskTypeIcon, TaskTypeIcons } from "./TaskTypeIcons";

/** Picks the key of an icon from a grid of them. */
export function TaskTypeIconPicker({ label, placeholder, value, onChange }: FieldProps<string>) {
  const id = useId();
  // The clicked button is both the place where the menu opens and the sign that it is open;
  // undefined means closed.
  const [opener, setOpener] = useState<Element>();
  const entries = () =>
    Object.keys(TaskTypeIcons).map((icon) => ({
      text: <NamedIcon icon={icon} />,
      className: icon === value ? "chosen" : undefined,
      run: () => onChange?.(icon),
    }));
  return (
    <div className="field field-label-above icon-picker">
      <label className="field-label" htmlFor={id}>
        {label}
      </label>
      <button
        id={id}
        type="button"
        className="field-box"
        aria-haspopup="menu"
        aria-expanded={Boolean(opener)}
        onClick={({ currentTarget }) => setOpener(currentTarget)}
      >
        {value ? <NamedIcon icon={value} /> : <span className="placeholder">{placeholder}</span>}
        <Glyph code="caret-down" className="caret" />
      </button>
      {opener && (
        <Menu
          at={opener}
          align="tl-bl?"
          label={label}
          className="icon-grid"
          entries={entries}
          onClose={() => setOpener(undefined)}
        />
      )}
    </div>
  );
}

/**
 * The spoken name is made without the style prefix: faRegularBoxCheck goes on as BoxCheck. A key
 * that TaskTypeIcons lacks draws nothing but still has a name.
 */
function NamedIcon({ icon }: { icon: string }) {
  return (
    <span role="img" aria-label={accentColorLabel(icon.replace(/^fa(Regular|Solid)/, "")).trim()}>
      <TaskTypeIcon icon={icon} />
    </span>
  );
}
