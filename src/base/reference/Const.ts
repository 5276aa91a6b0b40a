/** The named constants that several parts of the application share. */
export const Const = {
  // What a template relation does with the related document. A relation carries a sum of these.
  MERGE_ACTION_CREATE_AS_CHILD: 1,
  MERGE_ACTION_CREATE_AS_PARENT: 2,
  MERGE_ACTION_COPY: 4,
  MERGE_ACTION_REPLACE: 8,
  MERGE_ACTION_POPULATE: 16,

  // What a merge rule does with the values it finds.
  MERGE_RULES_WRITE_CONFLICT: 1,
  MERGE_RULES_SUM: 2,
  MERGE_RULES_MAX: 3,
  MERGE_RULES_MIN: 4,
  MERGE_RULES_JOIN: 5,

  /** The tenant id of the user who stands in for one that the chat can't find. */
  CHAT_UNKNOWN_ENTITY: "CHAT_UNKNOWN_ENTITY",

  OPEN_CHAT_EVENT: "vexo_open_chat",
  CREATE_CHAT_CHANNEL_EVENT: "vexo_create_chat_channel",
  CHANNEL_CREATED_EVENT: "vexo_channel_created",
  FORM_CHANNEL_CREATED_EVENT: "vexo_form_channel_created",
  TASK_EVENT_CHANNEL_CREATED_EVENT: "vexo_event_channel_created",
  CHAT_VIDEOCALL_START_EVENT: "vexo_chat_videocall_start",
  CHAT_JOIN_USER_TO_CHANNEL_EVENT: "vexo_join_user_to_channel",
  CHAT_UNJOIN_USER_FROM_CHANNEL_EVENT: "vexo_unjoin_user_from_channel",
  CHAT_REINIT_SERVICES_EVENT: "vexo_chat_reinit_services",
  CHAT_CREATE_TOPIC_CHANNEL_EVENT: "vexo_chat_create_topic_channel",
  CHAT_OPEN_TOPIC_EVENT: "vexo_chat_open_topic_event",
  CACHE_CLEARED_EVENT: "vexo_cache_cleared",
  CACHE_INITIALIZED_EVENT: "vexo_cache_initialised",

  PRIVATE_CHANNEL_TYPE: "private",
  PUBLIC_CHANNEL_TYPE: "public",
  TOPIC_CHANNEL_TYPE: "topic",

  FORM_TOPIC_TYPE: "form",
  TASK_EVENT_TOPIC_TYPE: "taskEvent",

  CHANNEL_ACCESS_NONE: "none",
  CHANNEL_ACCESS_READ: "read",
  CHANNEL_ACCESS_READ_REPLY: "readReply",
  CHANNEL_ACCESS_READ_REPLY_INITIATE: "readReplyInitiate",
} as const;
