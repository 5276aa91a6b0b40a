export type TrackKind = "audio" | "video";
/** A participant has at most one track of each name. */
export type TrackName = TrackKind | "screenshare";

/** Sound or picture of one participant, and the elements that play it. */
export class Track {
  isEnabled = true;
  readonly #elements = new Set<HTMLMediaElement>();

  constructor(
    readonly name: TrackName,
    public media: MediaStreamTrack,
  ) {}

  get kind(): TrackKind {
    return this.name === "audio" ? "audio" : "video";
  }

  get elements(): readonly HTMLMediaElement[] {
    return [...this.#elements];
  }

  /** Makes an element that plays it. */
  attach(): HTMLMediaElement {
    const element = document.createElement(this.kind);
    element.autoplay = true;
    element.muted = this.kind === "video";
    element.setAttribute("playsinline", "");
    element.srcObject = new MediaStream([this.media]);
    this.#elements.add(element);
    return element;
  }

  /** Takes all its elements off the page. */
  detach(): void {
    for (const element of this.#elements) {
      element.srcObject = null;
      element.remove();
    }
    this.#elements.clear();
  }
}

/** What a device of this user captures. */
export class LocalTrack extends Track {
  /** Called when the track is switched on or off, or comes from another device. */
  onChange: (() => void) | undefined;
  #isStopped = false;

  static async fromDevice(kind: TrackKind, deviceId: string): Promise<LocalTrack> {
    return new LocalTrack(kind, await capture(kind, deviceId));
  }

  /** Nobody hears their own microphone. */
  override attach(): HTMLMediaElement {
    return Object.assign(super.attach(), { muted: true });
  }

  enable(isEnabled: boolean): void {
    this.isEnabled = isEnabled;
    this.media.enabled = isEnabled;
    this.onChange?.();
  }

  /** Goes on with another device. Phones open only one camera at a time, so the present one stops first. */
  async restart(deviceId: string): Promise<void> {
    this.media.stop();
    this.media = await capture(this.kind, deviceId);
    if (this.#isStopped) return this.media.stop();
    for (const element of this.elements) element.srcObject = new MediaStream([this.media]);
    this.enable(this.isEnabled);
  }

  /** Releases the device for good. */
  stop(): void {
    this.#isStopped = true;
    this.media.stop();
    this.detach();
  }
}

async function capture(kind: TrackKind, deviceId: string): Promise<MediaStreamTrack> {
  // As long as the user has allowed none, devices have no ids.
  const wanted = deviceId ? { deviceId: { exact: deviceId } } : true;
  const stream = await navigator.mediaDevices.getUserMedia({ [kind]: wanted });
  return stream.getTracks()[0];
}
