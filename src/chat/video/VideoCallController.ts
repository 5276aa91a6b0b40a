/*
 * Runs one video call: it offers the devices, joins the room, joins again after a lost connection
 * and keeps the list of participants. Commands go to `VideoCallService`, and their effects come
 * back as its events, which `#followRoom` and `#followTracks` turn into observable state. Access
 * and names come from the chat's server through `VideoCallApi`. Nearly everything is bound to the
 * `ended` signal, so ending the controller stops the listeners and disconnects the call.
 */
import { action, computed, observable, observableRef, reaction } from "mobx";
import { clock, wait } from "../../base/dates/clock";
import { reportFailure } from "../../base/events/reportFailure";
import type { RoomAccess, VideoRoom } from "../../base/transfer/chatProtocol";
import { RequestError } from "../../base/transfer/http";
import { app } from "../../core/app";
import type { TrackKind } from "../../platform/videoRoom/Track";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { ChatFacade } from "../services/ChatFacade";
import { ServiceManager } from "../services/ServiceManager";
import { uneven } from "../services/uneven";
import { hasRoomForTwo } from "../views/windowSize";
import { CallParticipant } from "./CallParticipant";
import { DeviceChoice } from "./DeviceChoice";
import type { TrackChange } from "./VideoCallEvents";
import { VideoCallService } from "./VideoCallService";

export interface VideoCallInputs {
  channelId: string;
  /** The channel's name, as plain text. */
  title: string;
}

/** For how long a lost call is joined again and again, and the longest pause between two attempts. */
const REJOIN_FOR = 120_000;
/**
 * In milliseconds, like the value above.
 */
const MOST_PAUSE = 5000;

/** A call in one channel, from the preview of the own camera until the user leaves. */
export class VideoCallController extends ViewController<VideoCallInputs> {
  readonly #service = ServiceManager.get(VideoCallService);
  readonly #api = ServiceManager.get(VideoCallApi);

  /**
   * Goes from "onboarding" to "joining" and, with the service's "connected" event, to "incall". A
   * failed first attempt leads back to "onboarding"; a rejoin stays "incall".
   */
  @observable accessor state: "onboarding" | "joining" | "incall" = "onboarding";
  /**
   * Replaced as a whole, never changed inside: `#askForRoom` compares references to notice an
   * update.
   */
  @observableRef accessor room: VideoRoom | undefined;
  @observable accessor audioSettingsVisible = true;
  @observable accessor isSharing = false;
  /** The line was lost in the middle of the call. */
  @observable accessor isRejoining = false;
  /**
   * Stays false until camera and microphone have been offered, so that nothing counts as missing
   * while the browser is still asking for permission.
   */
  @observable accessor areDevicesOffered = false;
  /**
   * Holds only what the user switched off. A device that the browser withholds is found by
   * `#isMissing`, so a granted permission doesn't undo the user's wish.
   */
  readonly #switchedOff = observable.set<TrackKind>();
  /**
   * The user comes first, then the others in the order in which they connected.
   */
  readonly participants = observable.array<CallParticipant>([], { deep: false });

  readonly speaker = new DeviceChoice("Speaker", (id) =>
    this.#ifOpen(() => this.#service.setAudioOutputDevice(id)),
  );
  readonly microphone = new DeviceChoice("Microphone", (id) =>
    this.#ifOpen(() => this.#service.setAudioInputDevice(id)),
  );
  readonly camera = new DeviceChoice("Camera", (id) =>
    this.#ifOpen(() => this.#service.setVideoInputDevice(id)),
  );

  readonly #me: CallParticipant;

  constructor(inputs: VideoCallInputs, parent?: AnyController) {
    super(inputs, parent);
    const { tenantId = "", userId = "", name } = this.inherited("currentUser") ?? {};
    // Given as a function, so that the name follows the room, which isn't known yet. Without a
    // `sid` this participant counts as the local one.
    this.#me = new CallParticipant({ userIdentity: { tenantId, userId }, name, room: () => this.room });
    this.participants.push(this.#me);
    this.setInherited("isActiveVideoCall", true);
    this.whenEnded(() => {
      this.#service.disconnect();
      this.setInherited("isActiveVideoCall", false);
    });
    app.on(
      "userchange",
      (signedIn, user) => {
        // Signing in again as the same user keeps the call; another user or a sign-out ends it.
        if (!signedIn || user.userId !== userId || user.tenantId !== tenantId) this.end();
      },
      this.ended,
    );
    app.on("vexo_chat_videocall_show", () => this.reopen(this.inputs), this.ended);
    this.#followRoom();
    this.#followTracks();
    // Comes after the subscriptions, because offering the devices creates the tracks whose events
    // they wait for.
    this.#offerDevices().catch(reportFailure);
  }

  get isBesideChat(): boolean {
    return Boolean(this.inherited("chatIsOpen")) && hasRoomForTwo();
  }

  /** Whose shared screen is in front. */
  @computed get lead(): CallParticipant | undefined {
    // If several share, the one who connected last wins. The user's own screen never leads, since
    // the local `activeView` is never "screenshare".
    return this.participants.findLast(({ activeView }) => activeView === "screenshare");
  }

  /** Whether the others get no sound or picture from this user: it is switched off, or the browser doesn't give it. */
  isOff(kind: TrackKind): boolean {
    return this.#switchedOff.has(kind) || this.#isMissing(kind);
  }

  /** What the browser refuses, and what the others get instead. */
  @computed get refusal(): string | undefined {
    // A missing track counts as refused only if such a device is listed: a computer without a
    // camera gives no notice. A refused camera with a working microphone gives the key "true
    // false", while "false false" has no text.
    const isRefused = (kind: TrackKind) => this.#isMissing(kind) && this.#choiceOf(kind).entries.length > 0;
    return refusals[`${isRefused("video")} ${isRefused("audio")}`];
  }

  onJoinCall = async (): Promise<void> => {
    if (this.state !== "onboarding") return;
    this.#enter("joining");
    try {
      // Success changes no state here: the "connected" event does.
      await this.#join();
    } catch (error) {
      // The user closed the window meanwhile, so the failure is of no interest.
      if (this.ended.aborted) return;
      UI.ghostMsg("Could not join Video Room. Please try again or contact support.");
      this.#enter("onboarding");
      reportFailure(error);
    }
  };

  onLeaveCall = (): void => {
    this.end();
    UI.ghostMsg("You left the Video Room.");
  };

  toggleMicrophone = () => this.#toggle("audio");

  toggleCamera = () => this.#toggle("video");

  toggleScreenShare = async (): Promise<void> => {
    // Takes the service's answer instead of assuming success, since the user can cancel the
    // browser's dialog.
    this.isSharing = await this.#service.setScreenShare(!this.isSharing);
  };

  toggleSettings = action(() => {
    this.audioSettingsVisible = !this.audioSettingsVisible;
  });

  @action
  #toggle(kind: TrackKind): void {
    // The state wanted after the click: what is off now shall be on. For a device that is merely
    // missing, this is true as well, so the click tries to get it again.
    const isOn = this.isOff(kind);
    if (isOn) this.#switchedOff.delete(kind);
    else this.#switchedOff.add(kind);
    if (kind === "audio") this.#service.enableAudioInputDevice(isOn);
    else this.#service.enableVideoInputDevice(isOn);
    // The user may have allowed it meanwhile.
    if (this.#isMissing(kind)) this.#offerDevices().catch(reportFailure);
  }

  #isMissing(kind: TrackKind): boolean {
    return this.areDevicesOffered && !this.#me.tracks.has(kind);
  }

  #choiceOf(kind: TrackKind): DeviceChoice {
    return kind === "audio" ? this.microphone : this.camera;
  }

  /** Each entry takes a token of its own. */
  async #join(silently = false): Promise<void> {
    const { token, room } = await this.#askForRoom(silently);
    // The answer may come after the window was closed, and then no connection may be opened.
    if (!this.ended.aborted) await this.#service.connect(token, room.roomId);
  }

  /** An update that comes before the answer is newer. */
  async #askForRoom(silently: boolean) {
    const before = this.room;
    const access = await this.#api.getVideoRoomAccess(this.inputs.channelId, this.ended, silently);
    // Writes only if `room` is still the object from before the request; otherwise an update has
    // replaced it meanwhile.
    if (this.room === before) this.room = access.room;
    return access;
  }

  /** Who came while the chat's hub was lost has no name yet: the room's updates come through that hub. */
  async #catchUpWithRoom(): Promise<void> {
    // Before the first join there is no room to catch up with.
    if (this.room) await this.#askForRoom(true);
  }

  /** Ends the call when the server refuses the user, or can't be reached for too long. */
  async #rejoin(): Promise<void> {
    this.isRejoining = true;
    const latest = clock.now() + REJOIN_FOR;
    // Before `uneven` varies them, the pauses are 0, 500, 1500, 3500 and then 5000 again and
    // again, as 2 * 3500 + 500 exceeds the limit.
    for (let pause = 0; !this.ended.aborted; pause = Math.min(2 * pause + 500, MOST_PAUSE)) {
      await wait(uneven(pause));
      try {
        // The `await` matters: without it, a rejection would leave the function past the `catch`.
        return await this.#join(true);
      } catch (error) {
        // The time limit is checked only after a failure, so an attempt begun in time may still
        // succeed later. A refusal by the server ends the retries at once.
        if (!isRefused(error) && clock.now() < latest) continue;
        if (this.ended.aborted) return;
        this.end();
        await UI.alert("The Call Is Over", "The connection to the Video Room was lost.");
      }
    }
  }

  @action
  #enter(state: VideoCallController["state"]): void {
    this.state = state;
    // Also how a rejoin finishes: "connected" enters "incall" once more.
    this.isRejoining = false;
    if (state === "joining") this.audioSettingsVisible = false;
  }

  /**
   * Runs at the start, when devices change and when a missing one is switched on. A device still
   * listed stays selected.
   */
  async #offerDevices(): Promise<void> {
    const devices = await this.#service.getInputOutputDeviceOptions();
    // One after the other, so the browser's questions don't overlap. The speaker comes last and
    // doesn't delay the notice about refused devices.
    await this.camera.offer(devices.videoinput);
    await this.microphone.offer(devices.audioinput);
    this.areDevicesOffered = true;
    await this.speaker.offer(devices.audiooutput);
  }

  /** A window that was closed while the browser asked for permission must open no device. */
  async #ifOpen(use: () => Promise<boolean>): Promise<boolean> {
    return !this.ended.aborted && use();
  }

  #followRoom(): void {
    const { events } = this.#service;
    const { ended, participants } = this;
    this.#api.onVideoRoomUpdated((room) => {
      // Updates come for other rooms too. Before the first answer no room is known, so they are
      // all ignored.
      if (room.roomId === this.room?.roomId) this.room = room;
    }, ended);
    // Runs on changes only, not at once: it fires when the hub's groups are joined again after a
    // loss.
    reaction(
      () => this.inherited("didJoinUserHubGroups"),
      (isJoined) => void (isJoined && this.#catchUpWithRoom().catch(reportFailure)),
      { signal: ended },
    );
    events.on("connected", () => this.#enter("incall"), ended);
    events.on("connectionLost", () => this.#rejoin().catch(reportFailure), ended);
    events.on("disconnected", () => this.end(), ended); // a page that was hidden may come back
    events.on("deviceChanged", () => this.#offerDevices().catch(reportFailure), ended);
    events.on("videoServiceError", ({ errorMessage }) => UI.ghostMsg(errorMessage), ended);
    events.on(
      "participantConnected",
      ({ sid, user }) =>
        participants.push(new CallParticipant({ sid, userIdentity: user, room: () => this.room })),
      ended,
    );
    events.on(
      "participantDisconnected",
      ({ sid }) => participants.replace(participants.filter((other) => other.sid !== sid)),
      ended,
    );
    events.on("dominantSpeakerChanged", ({ sid }) => this.#markSpeaker(sid), ended);
  }

  #followTracks(): void {
    const { events } = this.#service;
    // Changes of the user's own tracks carry no `sid`, which matches the local participant, whose
    // `sid` is undefined too.
    const ownerOf = ({ sid }: TrackChange) => this.participants.find((other) => other.sid === sid);
    const cameOrWent = [
      "localTrackCreated",
      "localTrackCancelled",
      "participantTrackPublished",
      "participantTrackUnpublished",
    ] as const;
    // These bring or remove a media element, while the updates below only switch a track on or
    // off.
    for (const name of cameOrWent)
      events.on(name, (change) => ownerOf(change)?.updateTracksCache(change), this.ended);
    for (const name of ["localTrackUpdated", "participantTrackUpdated"] as const)
      events.on(name, (change) => ownerOf(change)?.onTrackChanged(change), this.ended);
    events.on("localTrackCancelled", this.#noteLoss, this.ended);
  }

  /**
   * Clearing the selection lets the next offer choose a device anew; otherwise `DeviceChoice`
   * would take the lost one for still in use if it is listed. A screen has no such choice, only
   * its flag.
   */
  #noteLoss = action(({ trackName }: TrackChange) => {
    if (trackName === "screenshare") this.isSharing = false;
    else this.#choiceOf(trackName).selected = null;
  });

  @action
  #markSpeaker(sid: string | undefined): void {
    // Without the check for the local participant, an undefined `sid`, which means that nobody
    // dominates, would mark the user.
    for (const participant of this.participants)
      participant.dominant = !participant.isLocal && participant.sid === sid;
  }
}

/** By whether the camera and the microphone are refused. */
const refusals: Partial<Record<string, string>> = {
  "true false": "Your browser doesn't let Vexo use the camera: the others see your initials.",
  "false true": "Your browser doesn't let Vexo use the microphone: the others can't hear you.",
  "true true":
    "Your browser doesn't let Vexo use the camera and the microphone: the others see your initials, and can't hear you.",
};

/** The user has been signed out, or may not call in this channel any more. */
function isRefused(error: unknown): boolean {
  // Other failures, such as a broken line or an incomplete answer, may pass, so `#rejoin` tries
  // again.
  return error instanceof RequestError && [401, 403, 404].includes(error.status);
}

/** What a call needs of the chat's server. */
class VideoCallApi {
  readonly #chat = ServiceManager.get(ChatFacade);

  async getVideoRoomAccess(channelId: string, until: AbortSignal, silently: boolean): Promise<RoomAccess> {
    const { token, room } = (await this.#chat.ajax(until).getVideoRoomAccess(channelId, silently)) ?? {};
    // An empty answer ends here too. It is no `RequestError`, so a rejoin goes on until its time
    // is over.
    if (!token || !room) throw new Error("Cannot get room access");
    return { token, room };
  }

  onVideoRoomUpdated(listener: (room: VideoRoom) => void, until: AbortSignal): void {
    this.#chat.events.on("ReceiveVideoRoomUpdated", listener, until);
  }
}
