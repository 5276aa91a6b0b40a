/*
 * Draws task priorities and offers them for selection, both from one table that joins a number, a
 * name, a glyph and a theme color. PriorityIcon looks a level up by its number, while
 * priorityOptions turns the whole table into options in the same order.
 */
import { capitalized } from "../../base/text/strings";
import type { Option } from "../../embedded/controls/SelectField";
import { Glyph } from "../../ui/Glyph";
import type { Icon } from "../../ui/icons";
import { appTheme } from "../../ui/theme";
import "./controls.css";

interface PriorityLevel {
  value: number;
  label: string;
  glyph: Icon;
  color: string;
}

const { error, warning, info, success } = appTheme.palette;

/** The highest first. */
const priorityLevels: readonly PriorityLevel[] = [
  { value: 4, label: "highest", glyph: "angles-up", color: error.main },
  { value: 3, label: "high", glyph: "angle-up", color: warning.main },
  { value: 2, label: "medium", glyph: "grip-lines", color: info.main },
  { value: 1, label: "low", glyph: "angle-down", color: success.light },
  { value: 0, label: "lowest", glyph: "angles-down", color: success.dark },
];

/** Any unknown value is drawn as the lowest level. */
export function PriorityIcon({ priority }: { priority: number }) {
  // The fallback is an index, not a value: the last of the five rows, whose value is 0. A priority
  // of 7 finds no row and gets this one, so adding or moving rows has to keep the lowest level at
  // index 4.
  const { glyph, color, label } = priorityLevels.find(({ value }) => value === priority) ?? priorityLevels[4];
  return (
    <span className="priority-icon" role="img" aria-label={capitalized(label)} data-tip={capitalized(label)}>
      <Glyph code={glyph} style={{ color }} />
    </span>
  );
}

/** The levels to choose from, each standing for its number or for its name. */
export function priorityOptions<Key extends "value" | "label">(key: Key): Option<PriorityLevel[Key]>[] {
  // With the key "value" the first option stands for 4, with "label" for "highest"; the name is
  // capitalized only for display.
  return priorityLevels.map((level) => ({
    value: level[key],
    label: capitalized(level.label),
    content: (
      <span className="with-icon">
        <Glyph className="priority-icon" code={level.glyph} style={{ color: level.color }} />
        {capitalized(level.label)}
      </span>
    ),
  }));
}
