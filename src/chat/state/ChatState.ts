/*
 * Gives the general state its chat shape: the keys with their defaults, the namespace and the
 * write rules.
 */
import type { ChatPaths } from "./ChatPaths";
import { chatActions } from "./chatActions";
import { State } from "./State";

const unloaded = { loading: false, loaded: false };

/**
 * An empty list makes its key a collection of items kept by id. A key left out would read as
 * false, not as null.
 */
const defaults = {
  currentUserId: null,
  currentTenantId: null,
  chatIsReady: null,
  chatAvailable: null,
  videoCallAvailable: null,
  unreadMessages: null,
  selected: { targetType: "private", channelId: null },
  partners: [],
  usersroles: [],
  userChannels: [],
  messages: [],
  users: [],
  roles: [],
  partnersAreLoaded: false,
  forbidChannelCreation: true,
  channels: { feed: unloaded, private: unloaded, topic: unloaded, public: unloaded },
};

/** The channels, messages and people of the signed-in user, and the chat's flags. */
export class ChatState extends State<ChatPaths> {
  constructor() {
    super({ namespace: "chat", defaults, actions: chatActions });
  }
}
