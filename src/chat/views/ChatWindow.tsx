/*
 * Draws the chat window: a title with the user and tenant, a way back to a hidden call, and below
 * it a bar of channel kinds beside the cards they switch between. State lives in the
 * `ChatWindowController`; the components read it while rendering and send clicks back to it. The
 * kind shown is `chat.targetType`, which drives both the bar and the cards, so the two can't
 * disagree.
 */
import { observer } from "mobx-react-lite";
import { app } from "../../core/app";
import { SessionWatch } from "../../core/session/SessionWatch";
import { Button } from "../../ui/buttons/Button";
import { ToggleGroup } from "../../ui/buttons/ToggleGroup";
import { classNames } from "../../ui/classNames";
import type { IconName } from "../../ui/icons";
import { Cards } from "../../ui/layouts/Cards";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import type { Target } from "../state/ChatPaths";
import { ChatWindowController } from "./ChatWindowController";
import { ChannelCardView, FeedCard, PublicCard } from "./channels/ChannelCardView";
import "./chat.css";
import { floatingFrame, isNarrow } from "./windowSize";

/**
 * The `Record` makes the compiler demand an entry for each `Target`. `hidden` goes along to the
 * choices of the bar only; the cards below are listed whether it is set or not.
 */
const targets: Record<Target, { text: string; glyph: IconName; hidden?: boolean }> = {
  feed: { text: "Feed", glyph: "bell", hidden: true },
  private: { text: "Direct Messages", glyph: "comments" },
  public: { text: "Group Messages", glyph: "users", hidden: true },
  topic: { text: "Topic Channels", glyph: "copy" },
  settings: { text: "Settings", glyph: "gear", hidden: true },
};
/**
 * Built once, in the order written above. The cast is needed because `Object.entries` gives its
 * keys as plain strings.
 */
const choices = Object.entries(targets).map(([value, look]) => ({ ...look, value: value as Target }));

export default view(
  ChatWindowController,
  (window: ChatWindowController) => {
    // The tenant picked in the chat names the title; while it is missing or has no name, the
    // user's own `tenantName` takes its place. The same `isBesideCall` sets both the class and the
    // frame, so look and position change together.
    const { currentTenant, root, chatIsReady } = window.chat;
    const { name, tenantName, photoUrl } = root.currentUser;
    return (
      <Window
        title={
          <>
            <b>{name}</b> | {currentTenant?.tenantName || tenantName}
          </>
        }
        icon={photoUrl ? <img className="vexo-chat-avatar" src={photoUrl} alt="" /> : "circle-user"}
        tools={
          <>
            {!chatIsReady && <span className="vexo-chat-status">Connecting...</span>}
            {window.hidesCall && (
              <Button look="primary" glyph="video" onClick={() => app.fire("vexo_chat_videocall_show")}>
                Back to Call
              </Button>
            )}
          </>
        }
        className={classNames("vexo-chat", window.isBesideCall && "vexo-chat-left")}
        {...floatingFrame(window.isBesideCall)}
        onClose={() => window.close()}
      >
        <SessionWatch>
          <Content window={window} />
        </SessionWatch>
      </Window>
    );
  },
  { single: true },
);

/**
 * An observer of its own, so a change in unread marks or channels that is read only here redraws
 * this part without the window around it.
 */
const Content = observer(({ window }: { window: ChatWindowController }) => {
  const { cards, channelList, chat } = window;
  // With a single pane, an open channel takes the room of the bar. As soon as no channel is
  // visible the bar returns, or there would be no way to pick another kind.
  const showsBar = !window.hasOnePane || !window.visibleChannel;
  // Until the view is ready, `inert` keeps clicks and focus out of the whole content. An unread
  // kind gets a copy of its choice with a mark, leaving the shared `choices` as they are. An empty
  // value from the group is ignored, so one kind stays selected.
  return (
    <div className={classNames("vexo-chat-content", isNarrow() && "narrow")} inert={!window.isReadyChatView}>
      <nav className="vexo-chat-targets" hidden={!showsBar}>
        <ToggleGroup
          label="Kinds of channels"
          choices={choices.map((choice) =>
            window.hasUnread(choice.value)
              ? { ...choice, className: "unread", tip: `${choice.text} (unread)` }
              : choice,
          )}
          value={chat.targetType}
          onChange={(target) => target && window.showTarget(target)}
          iconsOnly
          vertical
        />
      </nav>
      <Cards
        active={chat.targetType}
        cards={[
          { id: "feed", content: <FeedCard title={targets.feed.text} /> },
          { id: "private", content: <ChannelCardView card={cards.private} title={targets.private.text} /> },
          { id: "public", content: <PublicCard title={targets.public.text} region={channelList} /> },
          { id: "topic", content: <ChannelCardView card={cards.topic} title={targets.topic.text} /> },
          { id: "settings", content: <p className="vexo-chat-placeholder">settings</p> },
        ]}
      />
    </div>
  );
});
