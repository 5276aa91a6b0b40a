/*
 * Draws one conversation: a header, the messages below it, and at the foot either the box to write
 * in or, for someone who isn't a member, a button to join. The state lives in the conversation and
 * its MessageList; the components read it as observers and call back into it. Messages also works
 * out when the list is active: only then does it have the list refreshed for news and the read
 * marker moved.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useRef, useSyncExternalStore } from "react";
import { Button } from "../../../ui/buttons/Button";
import { IconButton } from "../../../ui/buttons/IconButton";
import { classNames } from "../../../ui/classNames";
import { Grid } from "../../../ui/grid/view/Grid";
import { Mask } from "../../../ui/windows/Mask";
import { useSize } from "../useSize";
import type { Conversation } from "./Conversation";
import { MessageBox } from "./MessageBox";
import type { MessageList } from "./MessageList";
import { useReadMarker } from "./useReadMarker";

interface Props {
  conversation: Conversation;
}

/**
 * join, like reload and startVideoCall further down, is handed over as a bare function, so it must
 * not depend on being called on the conversation.
 */
export const ConversationView = observer(({ conversation }: Props) => (
  <div className="vexo-chat-panel">
    <Header conversation={conversation} />
    <Messages conversation={conversation} />
    {conversation.isMember ? (
      <MessageBox conversation={conversation} />
    ) : (
      <div className="vexo-chat-input centered">
        <Button look="primary" onClick={conversation.join}>
          Join channel
        </Button>
      </div>
    )}
  </div>
));

const Header = observer(({ conversation }: Props) => {
  const { name, superscript, hasParticipants } = conversation.look;
  return (
    <div className="vexo-chat-header">
      {conversation.frame.hasOnePane && (
        <IconButton glyph="arrow-left" label="Back" onClick={() => conversation.frame.showList()} />
      )}
      <div className="vexo-chat-line">
        {superscript && (
          <small className="vexo-chat-line" data-tip={superscript}>
            {superscript}
          </small>
        )}
        <h3 className={classNames("vexo-chat-line", !hasParticipants && "-no-participants")} data-tip={name}>
          {name}
        </h3>
      </div>
      {conversation.allowVideoCallControls && (
        <IconButton
          glyph="video"
          label="Video call"
          disabled={conversation.isVideoCallDisabled}
          onClick={conversation.startVideoCall}
        />
      )}
      {conversation.inputs.menuActions.length > 0 && (
        <IconButton glyph="ellipsis-vertical" label="Options" menu={conversation.menu} menuAlign="tr-br?" />
      )}
    </div>
  );
});

const Messages = observer(({ conversation }: Props) => {
  const { list, loadState, isVisible } = conversation;
  const frame = useRef<HTMLDivElement>(null);
  // A hidden list measures nothing: it scrolls when it is shown again.
  const isPageVisible = useSyncExternalStore(followPage, isPageShown);
  // Whole means here: loaded, with no gap being filled. It says nothing about older history, for
  // which loadOlder asks service.isWhole.
  const isWhole = loadState === "loaded" && !conversation.isFillingGap;
  const isActive = isPageVisible && isVisible && isWhole && conversation.frame.isReadyChatView;
  const { messages, wanted } = list;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs when their rows have been drawn
  useEffect(() => {
    // refresh compares the latest message with the one it remembers. It isn't called while the
    // list is inactive, so what came in the meantime still counts as news when isActive turns
    // true.
    if (isActive) list.refresh();
  }, [list, isActive, messages, wanted]);
  useReadMarker(list, frame, isActive);

  // A growing box, a phone's keyboard or longer lines must not hide the latest message.
  const { width, height } = useSize(frame);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs for every size
  useEffect(() => {
    // Without a height there is nothing to scroll in. followsEnd is a plain field, not an
    // observable: it is read when the size changes, and setting it draws nothing again.
    if (height && list.followsEnd) list.scrollToEnd();
  }, [list, width, height]);

  return (
    <div ref={frame} className="vexo-chat-messages">
      {loadState === "failed" && (
        <p role="alert">
          The messages could not be loaded.
          <Button look="text" onClick={conversation.reload}>
            Try Again
          </Button>
        </p>
      )}
      <Grid grid={list.grid} label="Messages" />
      <LatestReply list={list} />
      {list.isLoadingOlder && (
        <p className="vexo-chat-older" role="status">
          {conversation.loadingText}
        </p>
      )}
      <Mask text={isVisible && loadState === "loading" ? conversation.loadingText : undefined} />
    </div>
  );
});

/** Read aloud when it comes, also when it says the same as the one before. */
const LatestReply = observer(({ list }: { list: MessageList }) => {
  // Until somebody else has written, body is undefined and the span stays empty.
  const { messageId, userId, body } = list.latestReply ?? {};
  // An author who isn't in the store gets an empty name: "Hi" is then read as ": Hi".
  const { name = "" } = list.chat.userStore.find(userId) ?? {};
  return (
    <div role="status" className="only-spoken">
      <span key={messageId}>{body && `${name}: ${body}`}</span>
    </div>
  );
});

/**
 * Defined outside the component, since useSyncExternalStore subscribes anew whenever it is given
 * another function.
 */
function followPage(notify: () => void): () => void {
  document.addEventListener("visibilitychange", notify);
  return () => document.removeEventListener("visibilitychange", notify);
}

function isPageShown(): boolean {
  return !document.hidden;
}
