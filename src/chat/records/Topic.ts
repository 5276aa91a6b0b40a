/*
 * Describes what a channel can be about. A `Topic` holds the id and type, and links to its
 * details, a `FormTopic` or an `EventTopic`, which are filled from the member `topicDetails` and
 * are read-only there.
 */
import { date, derived, list, text, value } from "../../base/records/fields";
import { link } from "../../base/records/links";
import { type RecordClass, record } from "../../base/records/record";
import type { TopicReference, TopicType } from "../../base/transfer/chatProtocol";
import { TaskEventTypes } from "../../data/taskEvents/TaskEventTypes";

export class FormTopic extends record(
  {
    formId: text(""),
    tenantId: text(""),
    templateId: text(""),
    title: text(""),
    templateName: text(""),
    thumbnailUrl: text(""),
    contributorIds: list<string>(),
  },
  { id: "formId" },
) {}

/**
 * `eventType` is looked up by id in `TaskEventTypes`, so it depends on that store being loaded;
 * `ViewData.use` sees to this before its work starts.
 */
export class EventTopic extends record(
  {
    taskEventId: text(""),
    tenants: list(),
    title: text(""),
    description: text(""),
    startAt: date(),
    endAt: date(),
    taskEventTypeId: text(),
    eventType: derived(({ taskEventTypeId }: { taskEventTypeId?: string }) =>
      TaskEventTypes.find(taskEventTypeId),
    ),
  },
  { id: "taskEventId" },
) {}

/** The document or task that a channel is about. */
export class Topic extends record(
  {
    topicId: text(""),
    topicType: value<TopicType>("form"),
    details: link(
      (data): RecordClass<FormTopic | EventTopic> => ("eventId" in data ? EventTopic : FormTopic),
      {
        from: "topicDetails",
        readOnly: true,
      },
    ),
  },
  { id: "topicId" },
) {}

/** Nothing without an id, or for anything but a document or a task. */
export function buildTopicData(
  topicId: string | undefined,
  topicType: string | undefined,
): TopicReference | undefined {
  // The pair "7" and "form" gives a reference; "7" and "private" give undefined, and so does an
  // empty id, being falsy.
  const isKnown = topicType === "form" || topicType === "taskEvent";
  return topicId && isKnown ? { topicId, topicType } : undefined;
}
