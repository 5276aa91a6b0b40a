import { action, computed, observable, observableRef } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import type { RoomAccess, VideoRoom } from "../../base/transfer/chatProtocol";
import { app } from "../../core/app";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { ChatFacade } from "../services/ChatFacade";
import { ServiceManager } from "../services/ServiceManager";
import { CallParticipant } from "./CallParticipant";
import { DeviceChoice } from "./DeviceChoice";
import type { TrackChange } from "./VideoCallEvents";
import { VideoCallService } from "./VideoCallService";

export interface VideoCallInputs {
  channelId: string;
  /** The channel's name, as plain text. */
  title: string;
}

/** A call in one channel, from the preview of the own camera until the user leaves. */
export class VideoCallController extends ViewController<VideoCallInputs> {
  readonly #service = ServiceManager.get(VideoCallService);
  readonly #api = ServiceManager.get(VideoCallApi);

  @observable accessor state: "onboarding" | "joining" | "incall" = "onboarding";
  @observableRef accessor room: VideoRoom | undefined;
  @observable accessor audioSettingsVisible = true;
  @observable accessor isMicrophoneOff = false;
  @observable accessor isCameraOff = false;
  @observable accessor isSharing = false;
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

  constructor(inputs: VideoCallInputs, parent?: AnyController) {
    super(inputs, parent);
    const { tenantId = "", userId = "", name } = this.inherited("currentUser") ?? {};
    this.participants.push(
      new CallParticipant({ userIdentity: { tenantId, userId }, name, room: () => this.room }),
    );
    this.setInherited("isActiveVideoCall", true);
    this.whenEnded(() => {
      this.#service.disconnect();
      this.setInherited("isActiveVideoCall", false);
    });
    app.on(
      "userchange",
      (signedIn, user) => {
        if (!signedIn || user.userId !== userId || user.tenantId !== tenantId) this.end();
      },
      this.ended,
    );
    this.#followRoom();
    this.#followTracks();
    this.#offerDevices().catch(reportFailure);
  }

  /** Whose shared screen is in front. */
  @computed get lead(): CallParticipant | undefined {
    return this.participants.findLast(({ activeView }) => activeView === "screenshare");
  }

  onJoinCall = async (): Promise<void> => {
    if (this.state !== "onboarding") return;
    this.#enter("joining");
    try {
      // Each try has a token of its own: they are short-lived.
      const { token, room } = await this.#api.getVideoRoomAccess(this.inputs.channelId, this.ended);
      this.room = room;
      if (!this.ended.aborted) await this.#service.connect(token, room.roomId);
    } catch (error) {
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

  toggleMicrophone = action(() => {
    this.isMicrophoneOff = !this.isMicrophoneOff;
    this.#service.enableAudioInputDevice(!this.isMicrophoneOff);
  });

  toggleCamera = action(() => {
    this.isCameraOff = !this.isCameraOff;
    this.#service.enableVideoInputDevice(!this.isCameraOff);
  });

  toggleScreenShare = async (): Promise<void> => {
    this.isSharing = await this.#service.setScreenShare(!this.isSharing);
  };

  toggleSettings = action(() => {
    this.audioSettingsVisible = !this.audioSettingsVisible;
  });

  @action
  #enter(state: VideoCallController["state"]): void {
    this.state = state;
    if (state === "joining") this.audioSettingsVisible = false;
  }

  async #offerDevices(): Promise<void> {
    const devices = await this.#service.getInputOutputDeviceOptions();
    await this.camera.offer(devices.videoinput);
    await this.microphone.offer(devices.audioinput);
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
      if (room.roomId === this.room?.roomId) this.room = room;
    }, ended);
    events.on("connected", () => this.#enter("incall"), ended);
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
    const ownerOf = ({ sid }: TrackChange) => this.participants.find((other) => other.sid === sid);
    const cameOrWent = [
      "localTrackCreated",
      "localTrackCancelled",
      "participantTrackPublished",
      "participantTrackUnpublished",
    ] as const;
    for (const name of cameOrWent)
      events.on(name, (change) => ownerOf(change)?.updateTracksCache(change), this.ended);
    for (const name of ["localTrackUpdated", "participantTrackUpdated"] as const)
      events.on(name, (change) => ownerOf(change)?.onTrackChanged(change), this.ended);
    events.on("localTrackCancelled", this.#endSharing, this.ended);
  }

  #endSharing = action(() => {
    this.isSharing = false;
  });

  @action
  #markSpeaker(sid: string | undefined): void {
    for (const participant of this.participants)
      participant.dominant = !participant.isLocal && participant.sid === sid;
  }
}

/** What a call needs of the chat's server. */
class VideoCallApi {
  readonly #chat = ServiceManager.get(ChatFacade);

  async getVideoRoomAccess(channelId: string, until: AbortSignal): Promise<RoomAccess> {
    const { token, room } = (await this.#chat.ajax(until).getVideoRoomAccess(channelId)) ?? {};
    if (!token || !room) throw new Error("Cannot get room access");
    return { token, room };
  }

  onVideoRoomUpdated(listener: (room: VideoRoom) => void, until: AbortSignal): void {
    this.#chat.events.on("ReceiveVideoRoomUpdated", listener, until);
  }
}
