/*
 * Follows records that hold other records, either by reference or as their own, from loaded rows
 * to changes, copies and stored form. One channel class brings the cases together: shared users, a
 * linked record and an owned list whose classes depend on the data, values nested in the row, and
 * members that nobody declared. Collections load the rows, so the reading of the fields is tested
 * along with them.
 */
import { expect, test } from "vitest";
import { Collection } from "./Collection";
import { flag, text, value } from "./fields";
import { link, links } from "./links";
import { record } from "./record";
import { records } from "./records";

/**
 * Being shared makes one object of all users with the same userId, whichever collection or channel
 * loads them.
 */
class User extends record({ userId: text(), name: text("") }, { id: "userId", shared: true }) {}
class FormTopic extends record({ formId: text() }, { id: "formId" }) {}
class EventTopic extends record({ taskEventId: text() }, { id: "taskEventId" }) {}
/**
 * A row with an eventId becomes an EventTopic, one without a FormTopic. Undeclared members are
 * kept here, unlike in the other classes.
 */
class Channel extends record(
  {
    channelId: text(),
    permission: text("none", { from: "access.permission" }),
    canVideoCall: flag(false, { from: "access.canVideoCall" }),
    users: links(() => User),
    details: link<FormTopic | EventTopic>((data) => ("eventId" in data ? EventTopic : FormTopic), {
      from: "topicDetails",
      readOnly: true,
    }),
    topics: records<FormTopic | EventTopic>((data) => ("eventId" in data ? EventTopic : FormTopic)),
    note: value(),
  },
  { id: "channelId", undeclared: "keep" },
) {}

test("records of a shared class are one object for all who refer to them, and change on their own", () => {
  const channels = new Collection(Channel);
  channels.loadData([
    { channelId: "1", users: [{ userId: "u", name: "Ann" }] },
    { channelId: "2", users: [{ userId: "u", name: "Anna" }] },
  ]);
  const [one, two] = channels.records;
  expect(one.users[0]).toBe(two.users[0]);
  const people = new Collection(User);
  // This load changes the user object that both channels hold. A list of links compares its
  // members by identity, so the channel itself has no change.
  people.loadData([{ userId: "u", name: "Bo" }]);
  expect([two.users[0].name, two.isChanged]).toEqual(["Bo", false]);
});

test("the class of a linked or owned record depends on its data, and values are found where the answer has them", () => {
  const channels = new Collection(Channel);
  const row = {
    channelId: "1",
    access: { permission: "read", canVideoCall: true },
    topicDetails: { eventId: "e", taskEventId: "t" },
    topics: [{ formId: "f" }, { eventId: "e", taskEventId: "t" }],
  };
  channels.loadData([row]);
  const [channel] = channels.records;
  expect([channel.permission, channel.canVideoCall]).toEqual(["read", true]);
  expect(channel.details).toBeInstanceOf(EventTopic);
  expect(channel.topics.map((topic) => topic.constructor)).toEqual([FormTopic, EventTopic]);
  // The field is read-only, so it is left out of what is written.
  expect("details" in channel.toStored()).toBe(false);
});

test("undeclared members are changes like any other where they are kept", () => {
  const channel = new Channel({ channelId: "1" });
  // The values up to here become the state to compare with, so that only the undeclared member
  // shows as a change.
  channel.commit();
  channel.setByName({ formgroup: ["a"] });
  expect([channel.changedFields, channel.toStored(["formgroup"])]).toEqual([
    ["formgroup"],
    { formgroup: ["a"] },
  ]);
  // The committed state had no such member, so rejecting removes it.
  channel.reject();
  expect(channel.get("formgroup")).toBeUndefined();
  // This class doesn't keep undeclared members: nothing is set, and the list of changed names is
  // empty.
  expect(new User({ userId: "1" }).setByName({ formgroup: 1 })).toEqual([]);
});

test("a copy has everything but the identity, and shares no list with the original", () => {
  const user = new User({ userId: "copied" });
  // The note holds a date and a list, so an equal but separate copy has to go deeper than its
  // first level.
  const channel = new Channel({ channelId: "1", note: { at: new Date(0), tags: ["a"] }, users: [user] });
  channel.topics = [new FormTopic({ formId: "f" })];
  const copy = channel.copy({ channelId: "2" });
  expect([copy.channelId, copy.isNew, copy.note]).toEqual(["2", true, channel.note]);
  // The note and the owned topic are new objects in the copy, while the linked user remains the
  // same one.
  expect([copy.note === channel.note, copy.users[0] === user, copy.topics[0] === channel.topics[0]]).toEqual([
    false,
    true,
    false,
  ]);
});
