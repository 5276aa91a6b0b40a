/*
 * Drives the chat in a browser page against prepared replies and a hub whose events the tests
 * fire, then checks what the user sees, what was sent and how far messages count as read. All
 * tests but the wizard's start with `openChat`, which serves one private channel, selects it and
 * draws the window. A test changes `replies` along the way to let the same path fail first and
 * succeed later. Most expectations poll, because loading, sending and painting take their time.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Account } from "../../core/session/Account";
import { painted } from "../../ui/painted";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import type { OutgoingMessage } from "../services/ChatAjax";
import { me, message, minh, userChannel } from "../testing/examples";
import { serveChat, serveHistory } from "../testing/serveChat";
import ChatWindow from "./ChatWindow";
import { Draft } from "./conversation/Draft";
import CreateChannel from "./editor/CreateChannel";

const history = Array.from({ length: 40 }, (_, index) => message(index + 1));
const box = page.getByLabelText("Your message");
const bubble = (text: string) =>
  page.getByRole("grid", { name: "Messages", exact: true }).getByText(text, { exact: true });

function scrollTo(top: number): void {
  page.getByRole("grid", { name: "Messages", exact: true }).element().scrollTop = top;
}

async function openChat(
  changes: Parameters<typeof userChannel>[1] = {},
  highlighted?: string,
  prepare?: () => void,
) {
  await page.viewport(1100, 700);
  // Drafts outlast a test, so a text left by an earlier one would otherwise stand in the box.
  await Draft.of({ ...me, channelId: "c" }).forget();
  // Message 41 isn't in the history but arrives during some tests, so its read marker needs an
  // answer too.
  const served = serveChat([userChannel({ latestMessage: { message: message(40) } }, changes)], {
    "chat/channels/c/messages": { body: { users: [minh], messages: history } },
    ...Object.fromEntries(
      [...history, message(41)].map(({ messageId }) => [
        `chat/channels/c/messages/${messageId}/lastseen`,
        {},
      ]),
    ),
  });
  // After the usual replies are in place, so that it can replace them, and before the channel is
  // selected.
  prepare?.();
  served.service.highlightedMessage = highlighted;
  served.service.updateChannelSelection("private", "c");
  drawScreen(ChatWindow, { chat: served.viewModel() }, { parent: served.viewport });
  return { ...served, marker: () => served.state.getItem("userChannels", "c")?.readMessageId };
}

test("a conversation opens on a highlighted message, and counts as read only as far as it is seen", async () => {
  const { marker, hub } = await openChat({}, "m5");
  await expect
    .poll(() => document.querySelector(".vexo-chat-highlight-msg")?.textContent)
    .toContain("Text 5");
  // At most m19: with 40 messages served, the newest would be m40 if opening alone counted as
  // reading.
  await expect.poll(marker).toMatch(/^m(\d|1\d)$/);

  await button("Topic Channels").click();
  const seen = marker();
  // It arrives while the other card shows, so the tip turns to unread and the marker must stay,
  // even after the way back.
  hub.fire("ReceiveMessage", { message: message(41, { body: "<b>Bold</b> & more" }), user: minh });
  await expect.element(page.getByText("Select Topic Channel")).toBeVisible();
  await expect.element(button("Direct Messages")).toHaveAttribute("data-tip", "Direct Messages (unread)");
  await button("Direct Messages").click();
  await expect.element(bubble("Text 5")).toBeInViewport();
  expect(marker()).toBe(seen);
});

test("a conversation opens where the user has stopped reading, and grows at the top without a jump", async () => {
  // Reading stopped at m80 of 100, so the view has to start around 81 and not at the newest
  // message.
  const { marker, service } = await openChat({ readMessageId: "m80" }, undefined, () =>
    serveHistory(Array.from({ length: 100 }, (_, index) => message(index + 1))),
  );
  await expect.element(bubble("Text 81")).toBeInViewport();
  await expect.element(bubble("Text 100")).not.toBeInTheDocument();
  await expect.poll(marker).toMatch(/^m[89]\d$/);

  scrollTo(50);
  const place = () => bubble("Text 65").element().getBoundingClientRect().top;
  await expect.element(bubble("Text 65")).toBeInViewport();
  const before = place();
  // Once older messages have made it 80, a list that kept its `scrollTop` unchanged would show
  // Text 65 lower by the height of the rows put above it.
  await expect.poll(() => service.state.getItem("messages").length).toBe(80);
  await painted();
  expect(Math.abs(place() - before)).toBeLessThan(2);
});

test("the newest message stays in view when the window changes its width, and what is written goes on at its end", async () => {
  await openChat({ readMessageId: "m40" });
  await expect.element(box).toHaveFocus();
  for (const width of [1100, 700, 390, 844]) {
    await page.viewport(width, 500);
    await expect.element(bubble("Text 40")).toBeInViewport({ ratio: 0.9 });
    // The first look can pass before the new width is laid out, so the same is asked again after a
    // paint.
    await painted();
    await expect.element(bubble("Text 40")).toBeInViewport({ ratio: 0.9 });
    await expect.element(box).toHaveFocus();
    await userEvent.keyboard(`${width} `);
  }
  await expect.element(box).toHaveValue("1100 700 390 844 ");
});

test("a reply in the open conversation is read aloud, also when it says the same as the last one", async () => {
  const { hub } = await openChat({ readMessageId: "m40" });
  const said = page.getByRole("status").getByText("Minh Tran: Yes");
  for (const number of [41, 42]) {
    // The element itself is compared, not its text: for 42 it must be another one than for 41,
    // because a live region that doesn't change isn't read out.
    const before = said.query();
    hub.fire("ReceiveMessage", { message: message(number, { body: "Yes" }), user: minh });
    await expect.poll(() => said.query()).not.toBe(before);
  }
  await expect.element(said).toBeInTheDocument();
});

test("what is typed while the messages are still loading is in the box", async () => {
  // A request that is never answered keeps the conversation loading for the whole test.
  await openChat({}, undefined, () => vi.stubGlobal("fetch", () => new Promise(() => {})));
  await expect.element(page.getByText("Loading...")).toBeVisible();
  await expect.element(box).toHaveFocus();
  await userEvent.keyboard("Back again");
  await expect.element(box).toHaveValue("Back again");
});

test("a conversation that the user is taken out of leaves the window", async () => {
  const { hub } = await openChat({ readMessageId: "m40" });
  await expect.element(bubble("Text 40")).toBeVisible();
  hub.fire("ReceiveMemberRemoved", { channelId: "c", tenantId: "own", userId: "me" });
  await expect.element(box).not.toBeInTheDocument();
  // The partner's name also stood in the list, so its absence shows that the row is gone as well.
  await expect.element(page.getByText(minh.name)).not.toBeInTheDocument();
});

test("a text that was not stored stays in the box, and goes again as the same message, also when it is changed", async () => {
  const { replies, sent } = await openChat();
  await expect.element(box).toHaveFocus();
  replies["chat/channels/c/messages"] = { status: 503 };
  // Shift and Enter break the line, Enter alone sends. The space after Two is trimmed before
  // sending, so it is missing from the box afterwards.
  await userEvent.keyboard("One{Shift>}{Enter}{/Shift}Two {Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("not sent");
  await expect.element(box).toHaveValue("One\nTwo");

  // The answer's body differs from what was typed, so the bubble must come from the stored
  // message.
  replies["chat/channels/c/messages"] = {
    body: { message: message(41, { userId: "me", body: "Stored" }), user: me },
  };
  await userEvent.keyboard(", more{Enter}");
  await expect.element(bubble("Stored")).toBeInViewport();
  await expect.element(box).toHaveValue("");
  // Requests without a body drop out, so the two attempts come first. Both carry one `copyId`,
  // though the text has grown.
  const [first, second] = sent.flatMap(({ body }) => (body as OutgoingMessage) ?? []);
  expect([first.body, second]).toMatchObject(["One\nTwo", { body: "One\nTwo, more", copyId: first.copyId }]);

  await box.fill("line\n".repeat(30));
  await userEvent.keyboard("more");
  expect(box.element().getBoundingClientRect().height).toBe(180);
  await expect.element(bubble("Stored")).toBeInViewport({ ratio: 0.9 });
});

test("what is written while a message is on its way is the next one, and stays with it when it can't be sent", async () => {
  const { replies, sent } = await openChat();
  await expect.element(box).toHaveFocus();
  const path = "chat/channels/c/messages";
  // Sending waits for the login, so a held login keeps a message under way. Once released, the
  // same promise lets later messages through.
  const holdLine = () => {
    let release = () => {};
    const held = new Promise<void>((resolve) => {
      release = resolve;
    });
    vi.mocked(Account.ensureLogin).mockReturnValue(held as never);
    return release;
  };
  const texts = () => sent.flatMap((each) => (each.method === "POST" && each.path === path ? each.body : []));

  replies[path] = { body: { message: message(41, { userId: "me" }), user: me } };
  const release = holdLine();
  await userEvent.keyboard("One{Enter}Two{Enter}Thr");
  // The draft is now One, Two and Thr on three lines. The box leaves out what is under way, 3 + 1
  // and 3 + 1 characters, and shows the rest from position 8.
  await expect.element(box).toHaveValue("Thr");
  release();
  await expect.poll(texts).toMatchObject([{ body: "One" }, { body: "Two" }]);
  await userEvent.keyboard("ee");
  await expect.element(box).toHaveValue("Three");

  replies[path] = { status: 503 };
  const fail = holdLine();
  await userEvent.keyboard("{Enter}Four");
  await expect.element(box).toHaveValue("Four");
  fail();
  // The failure empties the queue, so Three returns to the box ahead of Four, which was typed
  // meanwhile.
  await expect.element(box).toHaveValue("Three\nFour");
  const copies = new Set(texts().map((each) => (each as OutgoingMessage).copyId));
  expect(copies.size).toBe(3);
});

test("whoever may write no longer reads that the message wasn't sent, and keeps the text", async () => {
  const { replies } = await openChat();
  await expect.element(box).toHaveFocus();
  replies["chat/channels/c/messages"] = { status: 403 };
  replies["chat/channels/c"] = {
    body: userChannel({}, { access: { permission: "read", canVideoCall: false } }),
  };
  await userEvent.keyboard("Too late{Enter}");
  await expect.element(box).toBeDisabled();
  await expect.element(box).toHaveValue("Too late");
  // Anchored at its end, the pattern rejects an alert that goes on after these words.
  await expect.element(page.getByRole("alert")).toHaveTextContent(/not sent\.$/);
});

test("a message whose answer got lost is taken for sent once it arrives", async () => {
  const { replies, sent, hub } = await openChat();
  await expect.element(box).toHaveFocus();
  replies["chat/channels/c/messages"] = { status: 503 };
  // The history holds a message with this very text, so the box must not be cleared for the text
  // alone; the `copyId` decides.
  await userEvent.keyboard("Text 40{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("not sent");
  const { copyId } = sent.flatMap(({ body }) => (body as OutgoingMessage) ?? [])[0];
  hub.fire("ReceiveMessage", { message: message(41, { userId: "me", body: "Text 40", copyId }), user: me });
  await expect.element(box).toHaveValue("");
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
});

const withoutMinh = [{ tenantId: "own", members: [me, { ...minh, hasLeft: true }] }];

test.each<[string, Parameters<typeof openChat>[0]]>([
  ["with the permission none", { access: { permission: "none", canVideoCall: false } }],
  ["with the permission read", { access: { permission: "read", canVideoCall: false } }],
  ["who is the only one left", { channel: userChannel({ tenants: withoutMinh }).channel }],
])("a member %s can't write, and meets no mask", async (_, changes) => {
  await openChat(changes);
  await expect.element(box).toBeDisabled();
  // `loadState` takes a channel that can't be read for loaded, so no mask waits for messages that
  // won't come.
  await expect.element(page.getByText("Loading...")).not.toBeInTheDocument();
});

test("the wizard keeps ticks through a search and a change of partner, and through a failed creation", async () => {
  await page.viewport(1100, 700);
  const lan = { userId: "lan", name: "Lân Phạm", tenantId: "lotus" };
  const partners = [
    { tenantId: "own", tenantName: "Fjellheim", canInitiateWith: true },
    { tenantId: "lotus", tenantName: "Lotus", canInitiateWith: true },
  ];
  const tenants = [
    { tenantId: "own", users: [me, minh] },
    { tenantId: "lotus", users: [lan, { ...lan, userId: "bao", name: "Bao" }] },
  ];
  const { viewModel, viewport, replies, sent } = serveChat([], {
    "chat/partners": { body: { partners } },
    "chat/usersroles": { body: { tenants } },
    "chat/channels/public": { status: 503 },
  });
  const chat = viewModel();
  const channel = chat.channelApi.createChannelStarter("public");
  const { closed } = drawScreen(CreateChannel, { chat, channel }, { parent: viewport });
  const people = page.getByRole("grid", { name: "Users" });

  await button("Next").click();
  await page.getByPlaceholder("Give this channel a name").fill("News");
  await button("Next").click();
  await expect.element(button("Create with 0 users")).toBeDisabled();
  await people.getByText("Minh Tran").click();
  await page.getByPlaceholder("Select Partner").click();
  await page.getByRole("option", { name: "Lotus" }).click();
  await people.getByText("Bao").click();
  // The search ignores case and accents, and the ticks on Minh and Bao must outlast it: with Lân,
  // there are 3.
  await page.getByPlaceholder("Search Users").fill("LAN");
  await expect.element(people.getByText("Bao")).not.toBeInTheDocument();
  await people.getByText("Lân Phạm").click();
  await button("Create with 3 users").click();
  await button("Remove Bao").click();
  await button("Create with 2 users").click();
  await expect.poll(() => sent.at(-1)?.path).toBe("chat/channels/public");

  replies["chat/channels/public"] = { body: userChannel({ type: "public" }) };
  await button("Create with 2 users").click();
  await closed;
  // Arrays have to match in length here, so a Bao who was still ticked would fail the test.
  expect(sent.at(-1)?.body).toMatchObject({
    title: "News",
    members: [
      { tenantId: "own", memberId: "minh" },
      { tenantId: "lotus", memberId: "lan" },
    ],
  });
});

test("a message that another tab has sent leaves the box, and another text stays", async () => {
  await openChat();
  const sendInOtherTab = (body: string) => {
    const draftId = `${me.tenantId} ${me.userId} c`;
    const oldValue = JSON.stringify({ draftId, body, copyId: "sent" });
    // Dispatched by hand, because a browser sends this event to other documents of the same
    // origin, not to the one that changed the storage. With no new value, it tells that the draft
    // was removed.
    dispatchEvent(new StorageEvent("storage", { key: `ChatDrafts-${draftId}`, oldValue }));
  };
  await box.fill("The price is 4,50 ");
  sendInOtherTab("Thanks");
  await expect.element(box).toHaveValue("The price is 4,50 ");
  // The same text but for the space at the end, which doesn't count; the box is cleared.
  sendInOtherTab("The price is 4,50");
  await expect.element(box).toHaveValue("");
});
