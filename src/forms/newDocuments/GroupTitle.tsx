import { getFaIconUnicode } from "../../base/templates/getFaIconUnicode";
import { Glyph } from "../../ui/Glyph";
import { storedIcon } from "../../ui/icons";
import "./groupTitle.css";

/** The name of a template group, "1|f275|Factories", with its icon. The number only orders the groups. */
export function GroupTitle({ group }: { group: string }) {
  const icon = iconOf(group);
  return (
    <span className="group-title">
      {icon && <Glyph code={icon} />}
      {groupName(group)}
    </span>
  );
}

export function groupName(group: string): string {
  const parts = group.replace(/^\d+\|/, "").split("|");
  return iconOf(group) ? parts[1] : parts.join(",");
}

export function templateGroupHeader({ value }: { value: unknown }) {
  return <GroupTitle group={String(value)} />;
}

function iconOf(group: string) {
  return storedIcon(getFaIconUnicode(group));
}
