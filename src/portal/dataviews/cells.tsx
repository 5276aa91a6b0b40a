import type { CSSProperties } from "react";
import { AppMath } from "../../base/calculation/AppMath";
import { textColor } from "../../base/colors/textColor";
import { PictureOr } from "../../core/pictures/PictureOr";
import { classNames } from "../../ui/classNames";

export interface Badge {
  tagId?: string;
  name?: string;
  color?: string;
}

/** Tags or inline values side by side in one cell. */
export function Badges({ entries, kind }: { entries: readonly Badge[]; kind: "badge" | "tag" }) {
  if (!entries.length) return <span className={classNames(kind, `${kind}__empty`)} />;
  return entries.map(({ tagId, name, color }, index) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: values may repeat, and never move
      key={index}
      className={kind}
      data-badgeid={tagId ?? name}
      style={{ backgroundColor: color || "#FFF", color: textColor(color) }}
    >
      {name}
    </span>
  ));
}

export function Thumbnail({ address }: { address: string }) {
  return (
    <div className="vexo-dataview-thumbnail">
      <PictureOr className="vexo-dataview-thumbnail_img" src={address}>
        <span className="vexo-dataview-thumbnail_img" />
      </PictureOr>
    </div>
  );
}

/** The look of a cell under a color, or under a formula that gives one. A broken formula leaves the cell alone. */
export function colorOf(rule: string, value: unknown): CSSProperties | undefined {
  const color = rule.startsWith("#") ? rule : AppMath.eval(rule, value);
  if (typeof color !== "string" || !color.startsWith("#")) return undefined;
  return { backgroundColor: color, color: textColor(color) };
}
