/*
 * Draws a channel as a row with its picture, name, latest message and marks for unread messages
 * and a video call. What it is called and how it looks comes from `chat.lookOf`; a topic gets a
 * third line, for its superscript. `timeText` shortens the time of the message by how far back it
 * lies.
 */
import { observer } from "mobx-react-lite";
import { isSameDay, MOMENT_FORMAT } from "../../../base/dates/dates";
import { formatDate } from "../../../base/dates/formatDate";
import { presentDay } from "../../../base/dates/presentDay";
import { classNames } from "../../../ui/classNames";
import { Glyph } from "../../../ui/Glyph";
import type { ChatViewModel } from "../../bridges/ChatViewModel";
import type { UserChannel } from "../../records/Channel";
import { isUnread } from "../../state/ChannelEntry";
import { Avatar } from "./Avatar";

interface ChannelRowProps {
  userChannel: UserChannel;
  chat: ChatViewModel;
}

/** A channel in a list, with its latest message. */
export const ChannelRow = observer(({ userChannel, chat }: ChannelRowProps) => {
  const { name, superscript, avatarUrl, glyph, hasParticipants } = chat.lookOf(userChannel.channel);
  // A message still marked as new counts as none: the row then shows neither text nor time.
  const latest = userChannel.latestMessage?.isNew ? undefined : userChannel.latestMessage;
  const unread = isUnread(userChannel);

  // The parts are made first because their places vary: the title stands in the first line, or in
  // the second below a superscript.
  const title = <span className="vexo-chat-line name">{name}</span>;
  const text = <span className="vexo-chat-line">{latest?.body}</span>;
  const time = <time>{latest?.createdAt && timeText(latest.createdAt)}</time>;
  const icons = (
    <span className="icons">
      {unread && <span className="unread-dot" role="img" aria-label="Unread" />}
      {userChannel.videoRoomParticipants > 0 && (
        <span role="img" aria-label="Video call">
          <Glyph code="video" />
        </span>
      )}
    </span>
  );
  // Compares with undefined because a superscript may be empty: `describeChannel` gives "" for a
  // topic without companies or a template name, and that is still a topic.
  const isTopic = superscript !== undefined;
  return (
    <div
      className={classNames(
        "vexo-chat-channel",
        unread && "-unread-messages",
        !hasParticipants && "-no-participants",
      )}
    >
      <Avatar name={name} imageUrl={avatarUrl}>
        <Glyph code={glyph} />
      </Avatar>
      <div className="lines">
        <div>
          {isTopic ? <small className="vexo-chat-line">{superscript}</small> : title}
          {time}
        </div>
        <div>
          {isTopic ? title : text}
          {icons}
        </div>
        {isTopic && <div>{text}</div>}
      </div>
    </div>
  );
});

/** Today's messages need no date, and those of this year no year. */
export function timeText(date: Date): string {
  const today = presentDay();
  // Goes by the calendar day, not by 24 hours: at noon on 10 June, 00:15 of that day shows as
  // "00:15", while 1 June shows as "01 Jun, 00:15".
  if (isSameDay(date, today)) return formatDate(date, "H:i");
  return formatDate(date, date.getFullYear() === today.getFullYear() ? "d M, H:i" : MOMENT_FORMAT);
}
