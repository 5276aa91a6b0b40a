import type { ReactNode } from "react";
import { PictureOr } from "../../../core/pictures/PictureOr";
import "./markup.css";

interface AvatarProps {
  name: string;
  imageUrl?: string;
  /** Shown without a picture; the name's initials by default. */
  children?: ReactNode;
}

/** The round picture of a person or a channel. */
export function Avatar({ name, imageUrl, children = initialsOf(name) }: AvatarProps) {
  return (
    <span className="vexo-chat-avatar" data-tip={name} aria-hidden>
      <PictureOr src={imageUrl ? smallPicture(imageUrl) : undefined}>{children}</PictureOr>
    </span>
  );
}

interface ParticipantProps extends Pick<AvatarProps, "name" | "imageUrl"> {
  /** Shown in place of the name. */
  text?: string;
}

/** A person or a role in a list. */
export function Participant({ name, imageUrl, text = name }: ParticipantProps) {
  return (
    <span className="vexo-chat-participant">
      <Avatar name={name} imageUrl={imageUrl} />
      <span className="vexo-chat-line">{text}</span>
    </span>
  );
}

/** The circle has room for three: of a longer name, the first and the last stand for all. */
function initialsOf(name: string): string {
  const initials = name
    .trim()
    .split(/\s+/)
    .map(([first = ""]) => first.toUpperCase());
  return (initials.length > 3 ? [initials[0], initials.at(-1)] : initials).join("");
}

function smallPicture(address: string): string {
  return address.includes("?") ? `${address}&w=60&h=60&quality=65&crop` : address;
}
