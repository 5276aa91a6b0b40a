import { getFaIconUnicode } from "../base/templates/getFaIconUnicode";
import { Glyph } from "../ui/Glyph";

/** The name of a template group, "1|f275|Factories", with its icon. The number only orders the groups. */
export function GroupTitle({ group }: { group: string }) {
  const glyph = getFaIconUnicode(group);
  return (
    <span className="group-title">
      {glyph && <Glyph code={Number.parseInt(glyph, 16)} />}
      {group.slice(group.lastIndexOf("|") + 1)}
    </span>
  );
}
