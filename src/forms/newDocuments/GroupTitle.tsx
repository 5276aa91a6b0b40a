import { getFaIconUnicode } from "../../base/templates/getFaIconUnicode";
import { Glyph } from "../../ui/Glyph";
import { storedIcon } from "../../ui/icons";
import "./groupTitle.css";

/** The name of a template group, "1|f275|Factories", with its icon. The number only orders the groups. */
export function GroupTitle({ group }: { group: string }) {
  const icon = storedIcon(getFaIconUnicode(group));
  const parts = group.replace(/^\d+\|/, "").split("|");
  if (!icon) return <span className="group-title">{parts.join(",")}</span>;
  return (
    <span className="group-title">
      <Glyph code={icon} />
      {parts[1]}
    </span>
  );
}

export function templateGroupHeader({ value }: { value: unknown }) {
  return <GroupTitle group={String(value)} />;
}
