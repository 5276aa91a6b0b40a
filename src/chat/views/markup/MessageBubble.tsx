/*
 * Draws one message from its props alone. `isFirst` and `showsTime` carry its place among its
 * neighbours, as `placeInRun` works it out, so that a run of messages names its author once and
 * doesn't repeat the time.
 */
import { MOMENT_FORMAT } from "../../../base/dates/dates";
import { formatDate } from "../../../base/dates/formatDate";
import { classNames } from "../../../ui/classNames";
import { Avatar } from "./Avatar";
import type { PlaceInRun } from "./placeInRun";

interface MessageBubbleProps extends PlaceInRun {
  messageId: string | undefined;
  messageText: string;
  createdAt: Date | null;
  userName: string;
  imageUrl: string;
  /** The signed-in user wrote it. */
  isOwn: boolean;
}

export function MessageBubble(props: MessageBubbleProps) {
  const { messageId, messageText, createdAt, userName, imageUrl, isOwn, isFirst, showsTime } = props;
  // Empty for a message without a date. The text element carries it as `data-timestamp` even where
  // no time is shown.
  const timestamp = createdAt ? formatDate(createdAt, MOMENT_FORMAT) : "";
  // The user's own messages never name their author, not even at the start of a run.
  const showsAuthor = isFirst && !isOwn;
  return (
    <div
      className={classNames(
        "vexo-chat-message",
        isOwn ? "-author" : "-user",
        isFirst && "-first",
        showsTime && "-time",
      )}
    >
      {showsAuthor && <Avatar name={userName} imageUrl={imageUrl} />}
      {showsAuthor && <span className="author vexo-chat-line">{userName}</span>}
      <div
        className="vexo-chat-message-text"
        data-message={messageId}
        data-author={userName}
        data-timestamp={timestamp}
      >
        {messageText}
      </div>
      {showsTime && <time>{timestamp}</time>}
    </div>
  );
}
