/*
 * Fills the store with example conversations between five seeded users, one of whom also speaks
 * for a second company. Each user becomes a ChatAccess, and channels and messages go through
 * ChannelWriter and MessageWriter with a time set back from now. The first conversations are
 * private ones made by between; the last is about a form that the factory holds. The users, the
 * companies and that form must be in the store beforehand, and all the writers share one ChatHub.
 */
import { clock } from "../../src/base/dates/clock.ts";
import { ChannelWriter } from "../chat/ChannelWriter.ts";
import { ChatHub } from "../chat/ChatHub.ts";
import { MessageWriter } from "../chat/MessageWriter.ts";
import { ChatAccess } from "../forms/ChatAccess.ts";
import type { Channel } from "../records/Channel.ts";
import { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";

/**
 * The minutes count back from now, so they must fall from line to line: 3 * DAYS is 4320, and 3 *
 * DAYS - 35 is 4285, which is 35 minutes later.
 */
type Line = [author: ChatAccess, minutesAgo: number, body: string];

const HOURS = 60;
const DAYS = 24 * HOURS;

/** Conversations among colleagues, with the factory, and about an inspection. Some end with an unread message. */
export function seedChat(store: Store, { outfitter, office, maker }: Companies): void {
  const hub = new ChatHub(store);
  const ingrid = person("admin@vexo.example");
  // The same user with the office as tenant, so that the note about the move comes from there.
  const ingridInAsia = person("admin@vexo.example", office);
  const minh = person("inspector@vexo.example");
  const clara = person("designer@vexo.example");
  const jonas = person("buyer@vexo.example");
  const lan = person("admin@partner.example", maker);

  between(
    [clara, jonas],
    [
      [ingrid, 6 * DAYS, "For the spring orders, could the final inspection ask for the carton weight, too?"],
      [jonas, 6 * DAYS - 20, "Yes please. The forwarder asks me for it every time."],
      [clara, 6 * DAYS - 95, "I'll add a column to the packing table and publish it on Monday."],
      [ingrid, 6 * DAYS - 100, "Thank you!"],
    ],
  );
  between(
    [lan],
    [
      [ingrid, 3 * DAYS, "Good morning Lan. Is FO-10244 still on time for the vessel?"],
      [lan, 3 * DAYS - 35, "Good morning! Yes, sewing ends tomorrow."],
      [lan, 3 * DAYS - 36, "Minh can inspect from Thursday, 8:00."],
      [ingrid, 3 * DAYS - 50, "Good, I'll tell him."],
    ],
  );
  between(
    [minh],
    [
      [ingrid, 26 * HOURS, "How did it go at Lotus?"],
      [minh, 25 * HOURS, "Well. The new folder on machine 12 has done it: not one open seam in 80 pieces."],
      [ingrid, 25 * HOURS - 4, "That's a relief."],
      [minh, 50, "I'm in Da Nang again next week. Shall I look at line 3 while I'm there?"],
    ],
  );
  between(
    [lan],
    [
      [
        ingridInAsia,
        9 * DAYS,
        "Lan, our office has moved. Please send the samples to:\n12 Nguyen Hue, District 1\nHo Chi Minh City",
      ],
      [lan, 9 * DAYS - 3 * HOURS, "Noted. The next parcel leaves on Friday."],
    ],
  );

  // Takes the first of the outfitter's forms that the maker holds; seedForms links one in this
  // way.
  const atFactory = store.forms
    .by("tenant", outfitter.tenantId)
    .find(({ link }) => link?.holderId === maker.tenantId);
  // The private conversations above stay in the store even when no such form is found.
  if (!atFactory) return;
  const about = writer(minh, 2 * DAYS).createAbout([{ topicId: atFactory.formId, topicType: "form" }]);
  // Each reader joins through a writer of their own, and the channel that addMember returns goes
  // on to the next reader. They join at the time the channel starts, five minutes before its first
  // message.
  write(
    [ingrid, lan].reduce(
      (channel, reader) => writer(reader, 2 * DAYS).addMember(channel, reader.caller),
      about,
    ),
    [
      [minh, 2 * DAYS - 5, "Lan, the report is with you now. Could you confirm the lot size?"],
      [lan, 2 * DAYS - 70, "640 pieces is right. 16 more are kept as spares."],
      [ingrid, 2 * DAYS - 90, "Fine by me. Please sign it and send it back."],
      [lan, 5 * HOURS, "Our QA manager is back tomorrow, we will sign then."],
    ],
  );

  function person(userName: string, tenant = outfitter): ChatAccess {
    // The user has to exist already: the exclamation mark only quiets the type check, and an
    // unknown name would hand undefined to Caller.of.
    const user = store.users.find((each) => each.userName === userName)!;
    return new ChatAccess(store, Caller.of(store, user, tenant));
  }

  function writer(author: ChatAccess, minutesAgo: number): ChannelWriter {
    return new ChannelWriter(author, hub, () => clock.now() - minutesAgo * 60_000);
  }

  /** The first to write has started the channel. */
  function between(invited: ChatAccess[], lines: Line[]): void {
    // Needs at least one line, as taking apart an empty list throws here. The founder isn't among
    // the invited.
    const [[founder, minutesAgo]] = lines;
    const members = invited.map(({ caller }) => caller);
    write(writer(founder, minutesAgo).createBetween({ type: "private" }, members), lines);
  }

  /** Everybody has read what they answer. */
  function write({ channelId }: Channel, lines: Line[]): void {
    for (const [author, minutesAgo, body] of lines) {
      const messages = new MessageWriter(author, hub, () => clock.now() - minutesAgo * 60_000);
      // Read anew for each line, because latestMessageId must be that of the message sent just
      // before.
      const channel = author.get(channelId);
      // A new channel has no message to mark. Marking comes before sending, so that it concerns
      // the message being answered; nothing here marks the last line as seen by the others.
      if (channel.latestMessageId) messages.markSeen(channel, messages.get(channel, channel.latestMessageId));
      messages.send(channel, { body });
    }
  }
}
