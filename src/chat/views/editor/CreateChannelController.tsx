/*
 * Collects the people for a new channel in steps and then has the server create it. The grid's
 * ticks are the source for users: a change of them runs through `#takeTicked` into
 * `channel.users`, from which panels and buttons read. The selected tenant decides both whose
 * users are loaded and who is offered in the grid. Privacy, title and picture are drafts here and
 * reach the channel only in `onCreate`.
 */
import { action, computed, observable, reaction, when } from "mobx";
import { View } from "../../../base/records/View";
import { searchFor } from "../../../base/text/searchFor";
import type { ChatRole, ChatUser } from "../../../base/transfer/chatProtocol";
import { withDistinctNames } from "../../../data/users/describeUser";
import { UserProfiles } from "../../../data/users/UserProfiles";
import { tickColumn } from "../../../ui/grid/columns/kinds/tickColumn";
import { GridModel } from "../../../ui/grid/GridModel";
import { RowSelection } from "../../../ui/grid/selection/RowSelection";
import { type AnyController, ViewController } from "../../../ui/screens";
import type { ChatViewModel } from "../../bridges/ChatViewModel";
import type { Channel } from "../../records/Channel";
import type { Partner, User } from "../../records/people";
import { Participant } from "../markup/Avatar";

export interface CreateChannelInputs {
  chat: ChatViewModel;
  /** What the new channel starts from. */
  channel: Channel;
}

export type Step = "type" | "name" | "participants" | "confirmation";

/** Leads through the choice of people for a new channel. It closes only when the server has stored that. */
export class CreateChannelController extends ViewController<CreateChannelInputs> {
  readonly chat = this.inputs.chat;
  readonly channel = this.inputs.channel;
  /**
   * Fixed at construction: when `onCreate` later sets the channel's type to private, the steps
   * stay as they were.
   */
  readonly steps: readonly Step[] =
    this.channel.type === "public"
      ? ["type", "name", "participants", "confirmation"]
      : ["participants", "confirmation"];
  /**
   * Fields are set from top to bottom, so `steps` must stand above this one.
   */
  @observable accessor activeCard = this.steps[0];
  @observable accessor viewIsReady = false;

  /**
   * This and the next two are copies to edit; until `onCreate` writes them back, the channel keeps
   * its old values.
   */
  @observable accessor isPrivate = this.channel.isPrivate;
  @observable accessor title = this.channel.title ?? "";
  @observable accessor imageUrl: string | null = this.channel.imageUrl;
  @observable accessor selectedTenantId: string | null = null;
  @observable accessor filterUserRoleText = "";

  readonly partners = new View(this.chat.partnerStore, {
    filter: (partner) => partner.canInitiateWith,
    sort: [{ by: "tenantName" }],
  });
  /** Ticks belong to people, not to rows: they outlast a search and a change of partner. */
  readonly #ticks = new RowSelection<User>({ mode: "multi", simple: true, keeps: "all", byId: true });
  readonly people = new GridModel<User>({
    source: new View(this.chat.userStore, {
      filter: (user) => this.#isOffered(user),
      sort: [{ by: "name" }],
    }),
    selection: this.#ticks,
    columns: [
      tickColumn(this.#ticks, { width: 40, hasHeaderBox: false }),
      {
        dataIndex: "name",
        flex: 1,
        // The avatar takes the plain name, so that its initials don't change when `nameOf` returns
        // a longer text to tell two people apart.
        render: (name: string, user) => (
          <Participant name={name} imageUrl={user.imageUrl} text={this.nameOf(user)} />
        ),
      },
    ],
    rowHeight: 44,
    hideHeaders: true,
    emptyText: "No users found.",
  });

  constructor(inputs: CreateChannelInputs, parent?: AnyController) {
    super(inputs, parent);
    // Listens before the load starts, so that no tick is missed by the channel.
    this.people.events.on("selectionchange", (ticked) => this.#takeTicked(ticked));
    // Compares with `false` strictly, because null means that it isn't known yet whether there is
    // a chat, and that must not close the window. The signal drops the wait when the controller
    // ends first.
    when(
      () => this.inherited("chatAvailable") === false,
      () => this.end(),
      { signal: this.ended },
    );
    // A constructor can't wait, so the load runs on its own and reports through `viewIsReady`.
    void this.#load();
  }

  /** The companies that somebody was chosen from, by name. */
  @computed get selectedTenants(): Partner[] {
    const ids = this.channel.getTenantIds();
    const partners = this.chat.partnerStore.records.filter(({ tenantId }) => ids.includes(tenantId));
    // `sort` changes its array in place; that is harmless here only because `filter` has just made
    // a new one.
    return partners.sort((a, b) => a.tenantName.localeCompare(b.tenantName));
  }

  /** Colleagues of one name are told apart. Of partners' users, nobody knows the addresses. */
  nameOf(participant: User | ChatUser | ChatRole): string {
    // A role gives false and a user without a profile gives undefined, so both fall through to
    // their own name.
    return ("userId" in participant && this.#colleagues.get(participant.userId)) || participant.name;
  }

  /**
   * Computed, because a name can only be told apart by looking at all profiles: the map is built
   * once for many rows, and again when the profiles change.
   */
  @computed get #colleagues(): ReadonlyMap<string | undefined, string | undefined> {
    const people = UserProfiles.records.map(({ userId, name, email }) => ({ userId, name, email }));
    return new Map(withDistinctNames(people).map(({ userId, name }) => [userId, name]));
  }

  get hasParticipants(): boolean {
    return this.channel.users.length + this.channel.roles.length > 0;
  }

  get isBackHidden(): boolean {
    return this.activeCard === this.steps[0];
  }

  /** In the last two steps, the create button stands in its place. */
  get isNextHidden(): boolean {
    // With four steps this hides the button from "participants" on; with two steps it is hidden
    // throughout.
    return this.steps.slice(-2).includes(this.activeCard);
  }

  onNext = () => this.#move(1);
  onBack = () => this.#move(-1);

  /**
   * Users are removed through their ticks, which in turn rewrite `channel.users`. Taken out of the
   * channel alone, a user would come back with the next change of the ticks. Roles have no ticks
   * and are compared by identity, so the caller must pass the very object that `channel.roles`
   * holds.
   */
  @action
  remove(participant: ChatUser | ChatRole): void {
    if ("userId" in participant)
      this.#ticks.select(this.#ticks.records.filter(({ userId }) => userId !== participant.userId));
    else this.channel.set({ roles: this.channel.roles.filter((role) => role !== participant) });
    // Nothing is left to confirm without participants, so the confirmation gives way to the choice
    // of people.
    if (!this.hasParticipants) this.onBack();
  }

  /** The first press leads to the confirmation, the second creates. */
  onCreate = async (): Promise<void> => {
    // `isBusy` keeps a second press from creating the channel twice while the first request is
    // under way.
    if (!this.hasParticipants || this.isBusy) return;
    if (this.activeCard !== "confirmation") return this.onNext();
    const { channel, isPrivate, title, imageUrl } = this;
    // The empty values differ: a title of "" is sent as null, a picture of null as "".
    channel.set({ type: isPrivate ? "private" : "public", title: title || null, imageUrl: imageUrl ?? "" });
    await this.attempt(() => this.chat.channelApi.createChannel(channel), this.savingText);
    // The id tells that the channel was created. Without one the window stays open, and the choice
    // is kept for another try.
    if (channel.channelId) await this.close();
  };

  /** Whoever works for two companies is chosen for the one under which the tick was set. */
  #takeTicked(ticked: readonly User[]): void {
    // The event brings all ticked users, not just the latest. Those already in the channel keep
    // their entry and its tenant: somebody ticked under A stays with A when B is selected and
    // another person is ticked there. Only new entries get the current tenant.
    const chosen = new Map(this.channel.users.map((user) => [user.userId, user]));
    const tenantId = this.selectedTenantId ?? "";
    const users = ticked.map(
      ({ userId, name, imageUrl }) => chosen.get(userId) ?? { userId, name, imageUrl, tenantId },
    );
    this.channel.set({ users });
  }

  async #load(): Promise<void> {
    if (!(await this.loadOrClose(() => this.#loadPeople()))) return;
    this.viewIsReady = true;
    // Created only after the first load, since a reaction doesn't run for the value it starts
    // with: `#loadPeople` has already selected and loaded the user's own company, which would
    // otherwise be requested twice.
    reaction(
      () => this.selectedTenantId,
      (tenantId) => tenantId && this.attempt(() => this.chat.identityApi.getUsersAndRoles([tenantId], true)),
      { signal: this.ended },
    );
  }

  async #loadPeople(): Promise<void> {
    const { identityApi, partnerStore, root } = this.chat;
    if (!(await identityApi.loadPartners())) return this.end();
    const own = root.currentUser.tenantId ?? "";
    // The set drops duplicates: own company A and a channel with A and B give A and B. The filter
    // then leaves out companies that are unknown or with which no chat may be started.
    const wanted = new Set([own, ...this.channel.getTenantIds()]);
    const ids = [...wanted].filter((id) => partnerStore.find(id)?.canInitiateWith);
    await identityApi.getUsersAndRoles(ids, true);
    // Selected only after its users are there. If the own company was filtered out, nothing is
    // selected until the user picks a partner.
    if (ids.includes(own)) this.selectedTenantId = own;
  }

  /**
   * Prepares the search once for each text, rather than once for each user that the filter tests.
   */
  @computed get #matchesSearch(): (name: string) => boolean {
    return searchFor(this.filterUserRoleText);
  }

  /** Whom the server offers now: the store also holds the former colleagues who wrote old messages. */
  @computed get #offeredIds(): Set<string> {
    // Before the list of a company has arrived this is undefined, which makes an empty set: nobody
    // is offered until then.
    const listed = this.chat.service.state.getItem("usersroles", this.selectedTenantId ?? "");
    return new Set(listed?.users?.map(({ userId }) => userId));
  }

  #isOffered({ userId, name }: User): boolean {
    return this.#offeredIds.has(userId) && userId !== this.chat.currentUserId && this.#matchesSearch(name);
  }

  @action
  #move(step: 1 | -1): void {
    // Beyond either end the index finds nothing and the card stays: from the first step, 0 - 1 =
    // -1 gives undefined.
    this.activeCard = this.steps[this.steps.indexOf(this.activeCard) + step] ?? this.activeCard;
  }
}
