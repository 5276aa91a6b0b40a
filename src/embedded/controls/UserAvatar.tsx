import { PictureOr } from "../../core/pictures/PictureOr";
import { initialsOf } from "../../core/session/CurrentUser";
import { Glyph } from "../../ui/Glyph";
import { accents } from "../../ui/theme/accents";
import "./controls.css";

export type AvatarSize = "small" | "medium" | "large";

interface UserAvatarProps {
  name: string;
  photoUrl?: string;
  /** Stands for a partner. */
  isCompany?: boolean;
  /** Shows the name when pointed at. Without it, the name is expected to stand beside the avatar. */
  tooltip?: boolean;
  size?: AvatarSize;
}

const colors = [
  accents.blue,
  accents.teal,
  accents.deepPurple,
  accents.pink,
  accents.blueGrey,
  accents.indigo,
];

/** A person's photo, or else the initials on a color that the name always gets. */
export function UserAvatar({ name, photoUrl, isCompany, tooltip, size = "medium" }: UserAvatarProps) {
  const { dark, soft } =
    colors[[...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % colors.length];
  const standIn = isCompany ? <Glyph code="building" /> : initialsOf(name).toUpperCase();
  return (
    <span
      className={`user-avatar ${size}`}
      style={{ color: dark, background: soft }}
      {...(tooltip ? { role: "img", "aria-label": name, "data-tip": name } : { "aria-hidden": true })}
    >
      <PictureOr src={photoUrl} loading="lazy">
        {standIn}
      </PictureOr>
    </span>
  );
}

/** Overlapping avatars. Of five or more, the first three show and the others are counted. */
export function AvatarStack({
  avatars,
  size = "medium",
}: {
  avatars: readonly UserAvatarProps[];
  size?: AvatarSize;
}) {
  const shown = avatars.length > 4 ? avatars.slice(0, 3) : avatars;
  const names = avatars.map(({ name }) => name).join(", ");
  if (!avatars.length) return null;
  return (
    <span className="avatar-stack" role="img" aria-label={names} data-tip={names}>
      {shown.map(({ name, photoUrl }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: names can repeat
        <UserAvatar key={index} name={name} photoUrl={photoUrl} size={size} />
      ))}
      {shown !== avatars && <span className={`user-avatar ${size}`}>+{avatars.length - shown.length}</span>}
    </span>
  );
}
