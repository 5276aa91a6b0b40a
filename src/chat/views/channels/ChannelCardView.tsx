/*
 * Draws a channel card in whichever layout the frame has room for, together with two plain cards
 * that hold placeholders. The card's controller keeps the state; the components observe it, and
 * hand scrolling and the create button back to it. List and conversations are the same two
 * elements in both layouts, so only their arrangement depends on the width.
 */
import { observer } from "mobx-react-lite";
import { type DOMAttributes, type ReactNode, useEffect, useState } from "react";
import { Button } from "../../../ui/buttons/Button";
import { Grid } from "../../../ui/grid/view/Grid";
import { Cards } from "../../../ui/layouts/Cards";
import { Region } from "../../../ui/layouts/Region";
import { Split } from "../../../ui/layouts/Split";
import { Mask } from "../../../ui/windows/Mask";
import { ConversationView } from "../conversation/ConversationView";
import type { ChannelCard } from "./ChannelCard";

interface CardProps {
  card: ChannelCard;
  title: string;
}

/** A list of channels beside the conversation of the selected one; where there is no room, one of the two. */
export const ChannelCardView = observer(({ card, title }: CardProps) => {
  const list = <ChannelList card={card} title={title} />;
  const conversations = <Conversations card={card} />;
  if (!card.frame.hasOnePane)
    return (
      <Split region={card.frame.channelList} side="left" label={`Width of ${title}`} panel={list}>
        {conversations}
      </Split>
    );
  // In one pane, the selected channel decides what shows: `showList` on the frame takes it out of
  // the map, and the list is back.
  return (
    <Cards
      active={card.activeUserChannel ? "conversations" : "list"}
      cards={[
        { id: "list", content: list },
        { id: "conversations", content: conversations },
      ]}
    />
  );
});

export function PublicCard({ title, region }: { title: string; region: Region }) {
  return (
    <Split region={region} side="left" label={`Width of ${title}`} panel={<ListPanel title={title} />}>
      <p className="vexo-chat-placeholder">{title}</p>
    </Split>
  );
}

export function FeedCard({ title }: { title: string }) {
  // Made once per mounted card, so a width that the user has set outlives the next drawing.
  const [region] = useState(() => new Region({ size: 300, max: 300 }));
  const panel = (
    <ListPanel title={title}>
      <p className="vexo-chat-placeholder">FeedList</p>
    </ListPanel>
  );
  return (
    <Split region={region} side="left" label={title} panel={panel} collapsible>
      <p className="vexo-chat-placeholder">{title}</p>
    </Split>
  );
}

const ChannelList = observer(({ card, title }: CardProps) => {
  const { list, activeUserChannel, channelType, frame } = card;
  const isLoading = frame.chat.isLoading(channelType);
  // The row is revealed only after loading; as `isLoading` is a dependency, the effect runs again
  // when that ends.
  useEffect(() => {
    if (activeUserChannel && !isLoading) list.reveal(activeUserChannel, "auto", true);
  }, [list, activeUserChannel, isLoading]);

  const create = card.mayCreate && (
    <Button look="text" glyph="plus" onClick={card.createChannel}>
      Create
    </Button>
  );
  return (
    <ListPanel
      title={title}
      tools={create}
      onScrollCapture={({ target }) => isNearEnd(target as Element) && card.loadNext()}
    >
      <Grid grid={list} label={title} className="vexo-chat-channels" />
      <Mask text={isLoading && frame.chat.targetType === channelType ? card.loadingText : undefined} />
    </ListPanel>
  );
});

/** The next rows are loaded while the last ones are still below the view. */
function isNearEnd({ scrollTop, scrollHeight, clientHeight }: Element): boolean {
  // With 3000 pixels of rows in a view of 600, this holds once `scrollTop` passes 1800, when less
  // than one view's height remains below.
  return scrollHeight - scrollTop < 2 * clientHeight;
}

interface ListPanelProps extends Pick<DOMAttributes<HTMLElement>, "onScrollCapture"> {
  title: string;
  tools?: ReactNode;
  children?: ReactNode;
}

/**
 * Scroll events don't bubble, so the panel catches those of the grid inside it in the capture
 * phase.
 */
function ListPanel({ title, tools, children, onScrollCapture }: ListPanelProps) {
  return (
    <div className="vexo-chat-panel" onScrollCapture={onScrollCapture}>
      <div className="vexo-chat-header">
        <h3 className="vexo-chat-line">{title}</h3>
        {tools}
      </div>
      {children}
    </div>
  );
}

const Conversations = observer(({ card }: { card: ChannelCard }) => {
  // Its id is what `active` falls back to, so it shows until a channel is selected.
  const placeholder = { id: "", content: <p className="vexo-chat-placeholder">{card.kind.placeholder}</p> };
  const visited = [...card.conversations].map(([id, conversation]) => ({
    id,
    content: <ConversationView conversation={conversation} />,
  }));
  return <Cards active={card.activeUserChannel?.channelId ?? ""} cards={[placeholder, ...visited]} />;
});
