/*
 * Checks how channels are described, how messages are grouped into runs and how times are
 * shortened. Records are made from plain data with `loaded`, and the user "me" is the one signed
 * in.
 */
import { expect, test } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import { loaded } from "../../../base/records/records";
import { Channel } from "../../records/Channel";
import { Message } from "../../records/Message";
import { me, message, minh } from "../../testing/examples";
import { timeText } from "./ChannelRow";
import { describeChannel } from "./describeChannel";
import { placeInRun } from "./placeInRun";

/**
 * The "&" in the name shows that texts stay plain and aren't encoded.
 */
const lan = { ...minh, userId: "lan", name: "Lan & Co", imageUrl: "lan.jpg" };
/**
 * Without details, a topic is named by its id and type, as in "7 (form)".
 */
const about = (topicType: string, topicDetails?: object) => ({
  type: "topic",
  topics: [{ topicId: "7", topicType, topicDetails }],
});

// Rows without a type expect the look of a direct channel. Each lists only the fields it is about,
// as `toMatchObject` ignores the others.
test.each([
  [{ users: [me] }, { name: "Unknown User", glyph: "users", hasParticipants: false }],
  [{ users: [me, lan] }, { name: "Lan & Co", glyph: "user", avatarUrl: "lan.jpg", hasParticipants: true }],
  [{ users: [me, { ...lan, hasLeft: true }] }, { name: "Lan & Co", hasParticipants: false }],
  [
    { users: [me, lan, minh], roles: [{ name: "Buyers" }] },
    { name: "Lan & Co, Minh Tran, Buyers", avatarUrl: "" },
  ],
  [
    { type: "public", title: "News", users: [minh] },
    { name: "News", glyph: "earth-europe" },
  ],
  [{ type: "other", title: "News", users: [minh] }, { name: "Unknown Channel" }],
  [{ type: "topic" }, { name: "Unknown Topic", glyph: "comments" }],
  [about("form"), { name: "7 (form)", superscript: "" }],
  [
    about("form", { title: "FO-1", templateName: "Audit", thumbnailUrl: "a.jpg" }),
    { name: "FO-1", superscript: "Audit", avatarUrl: "a.jpg", glyph: "receipt" },
  ],
  [
    about("taskEvent", { eventId: "7", title: "Visit", templateName: "Ignored" }),
    { name: "Visit", superscript: "", glyph: "calendar-days" },
  ],
])("the look of channel %#", (data, look) => {
  expect(describeChannel(loaded(Channel, data), "me")).toMatchObject(look);
});

test("a run of one author starts once, and shows one time for each minute", () => {
  // The first two share a minute, so only the second shows its time. The third falls in another
  // minute and ends the run; the fourth has a new author and starts one.
  const sent = [message(5), message(40), message(70), message(71, { userId: "me" })];
  const messages = sent.map((data) => loaded(Message, { ...data }));
  // The pairs are `isFirst` and `showsTime`, in the order in which `placeInRun` writes its
  // properties; swapping them there would break this.
  expect(messages.map((_, index) => Object.values(placeInRun(messages, index)))).toEqual([
    [true, false],
    [false, true],
    [false, true],
    [true, true],
  ]);
});

// Months count from 0, so 5 is June and 11 December.
test.each([
  [new Date(2026, 5, 10, 0, 15), "00:15"],
  [new Date(2026, 5, 1, 0, 15), "01 Jun, 00:15"],
  [new Date(2025, 11, 31, 23, 5), "31 Dec 2025, 23:05"],
])("the time of a channel's latest message names the day, unless it is today: %s", (date, text) => {
  // Fixes the present at noon on 10 June 2026, since the expected texts depend on the day of the
  // test.
  setClock(new ManualClock(new Date(2026, 5, 10, 12).getTime()));
  expect(timeText(date)).toBe(text);
  setClock();
});
