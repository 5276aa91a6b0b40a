import { type Size, scale } from "../../../base/numbers/scale";
import { previewImage } from "../../../core/device/images";
import { Info } from "../../../core/settings/Info";
import { Component, type ComponentEvents, optional, settings } from "../../../ui/Component";

/** What became of a picture that was to be shown. Without a size, it couldn't be. */
interface Outcome {
  readonly address: string;
  readonly size?: Size;
  /** For a picture much larger than its place: the address of a small copy; null while that is being made. */
  readonly preview?: string | null;
}

/** A picture is shown as it is up to so many times the size of its place. */
const TOLERANCE = 2;

const mediaSettings = {
  src: optional<string | null>(),
  allowBlank: true,
  /** Only the phone's camera may fill it: nothing is chosen from an album or a folder. */
  disableAlbum: false,
  /** Addresses of the full pictures where reduced ones are shown, by the setting that they belong to. */
  initialURLs: optional<Readonly<Record<string, string>>>(),

  /** Shows the field's pictures in their full size: for print. */
  showsFullSize: false,

  // State, kept with the settings so that one observable serves both.
  /** The settings whose files aren't on this device, though the document names them. */
  missing: [] as readonly string[],
  outcomes: {} as Readonly<Record<string, Outcome>>,
  isInvalid: false,
  /** The field's window is open. */
  isOpen: false,
};

export interface MediaEvents extends ComponentEvents {
  /** All pictures of the field have come. */
  load: [];
  error: [];
  /** The field has left the page. */
  undraw: [];
}

/** What the user does to a photo. */
export interface PhotoEvents extends MediaEvents {
  photochange: [files: readonly File[]];
  takephoto: [fromAlbum?: boolean];
  rotate: [];
}

/**
 * Base of photos, drawings and videos. Such a field stores nothing itself: it emits what the user has made, and
 * shows what it is given.
 */
export class MediaField extends settings(mediaSettings, Component) {
  declare readonly emits: MediaEvents;

  /** The settings that hold files, the main one first. */
  protected readonly files: readonly string[] = ["src"];
  /** Those of them that are shown as pictures on the page. */
  protected readonly pictures: readonly string[] = ["src"];

  setSrc(address: string | null, property = "src", _isNew = false): void {
    this.set({ [property]: address ?? undefined });
  }

  /** The document names a file that isn't on this device. */
  setLoadingFailed(property = "src"): void {
    this.set({ missing: [...this.missing.filter((other) => other !== property), property] });
    this.fire("error");
  }

  /** What to draw for a picture. Until its size is known it is only loaded, which decodes nothing. */
  shownFor(property: string): { address: string; isVisible: boolean; hasFailed: boolean } {
    const outcome = this.#outcomeOf(property);
    const address = outcome?.preview ?? String(this.get(property));
    const hasFailed = outcome !== undefined && !outcome.size;
    return { address, hasFailed, isVisible: outcome !== undefined && outcome.preview !== null };
  }

  /** The picture counts as on its way again. */
  forgetFailure(property: string): void {
    const { [property]: _, ...outcomes } = this.outcomes;
    this.set({ outcomes });
  }

  /** A picture has come, or without a size it couldn't be shown. */
  pictureCame(property: string, address: string, size?: Size): void {
    if (this.get(property) !== address || (size && this.#outcomeOf(property)?.size)) return;
    const previewSize = size && this.#previewSizeFor(size);
    this.#note(property, { address, size, preview: previewSize && null });
    if (previewSize) void this.#makePreview(property, { address, size }, previewSize);
    if (!size) this.fire("error");
    else if (this.loaded) this.fire("load");
  }

  /** All pictures of the field are there to be seen. */
  get loaded(): boolean {
    const { present } = this;
    return present.length > 0 && present.every((property) => this.#outcomeOf(property)?.size);
  }

  /** Some pictures of the field are still on their way. */
  get isLoading(): boolean {
    return this.present.some((property) => !this.#outcomeOf(property));
  }

  get loadFailed(): boolean {
    return this.missing.length > 0;
  }

  /** A picture is there, but the browser can't show it, or can't reach it now. */
  get isUnreadable(): boolean {
    return this.present.some((property) => this.#outcomeOf(property)?.size === undefined) && !this.isLoading;
  }

  get naturalWidth(): number {
    return this.naturalSize?.width ?? 0;
  }

  get naturalHeight(): number {
    return this.naturalSize?.height ?? 0;
  }

  /** The size of the field's first picture; until a new one has come, that of the one before. */
  get naturalSize(): Size | undefined {
    const [first] = this.present;
    return first ? this.outcomes[first]?.size : undefined;
  }

  get isEmpty(): boolean {
    return !this.files.some((property) => this.get(property));
  }

  get isEditable(): boolean {
    return !this.isReadOnly && !this.isDisabled;
  }

  /** Whether the user can put something into the field, on this device. */
  get canCapture(): boolean {
    return this.isEditable && (Info.camera || !this.disableAlbum);
  }

  /** While the field is empty, a browser offers its file chooser in place of the window. */
  get takesFiles(): boolean {
    return this.canCapture && !Info.camera && this.isEmpty && !this.loadFailed;
  }

  /** Whether a press opens the field's window. In the designer the field is picked instead. */
  get opens(): boolean {
    return !this.get("isDesigned") && (!this.isEmpty || this.canFill);
  }

  /** Whether there is a way to put something into the field. */
  protected get canFill(): boolean {
    return this.canCapture;
  }

  open(): void {
    if (this.opens) this.isOpen = true;
  }

  close(): void {
    this.isOpen = false;
  }

  /** Whether a file is missing where one has to be. A disabled field counts as valid, as all fields do. */
  validate(): boolean {
    const isInvalid = !this.isDisabled && !this.isComplete;
    if (isInvalid !== this.isInvalid) {
      this.isInvalid = isInvalid;
      this.fire("validitychange", !isInvalid);
    }
    return !isInvalid;
  }

  protected get isComplete(): boolean {
    return !this.loadFailed && (this.allowBlank || !this.isEmpty);
  }

  protected get present(): readonly string[] {
    return this.pictures.filter((property) => this.get(property));
  }

  override destroy(): void {
    for (const outcome of Object.values(this.outcomes)) release(outcome);
    super.destroy();
  }

  protected override undrawn(): void {
    this.fire("undraw");
  }

  protected override write(name: string, value: unknown): void {
    super.write(name, value);
    if (this.files.includes(name)) this.#forget(name);
  }

  /** What was known of the file before doesn't hold for the one that has taken its place. */
  #forget(property: string): void {
    if (this.missing.includes(property)) {
      super.write(
        "missing",
        this.missing.filter((other) => other !== property),
      );
    }
    if (this.initialURLs?.[property]) {
      const { [property]: _, ...others } = this.initialURLs;
      super.write("initialURLs", Object.keys(others).length > 0 ? others : undefined);
    }
    if (this.isInvalid) this.validate();
  }

  #outcomeOf(property: string): Outcome | undefined {
    const outcome = this.outcomes[property];
    return outcome?.address === this.get(property) ? outcome : undefined;
  }

  #note(property: string, outcome: Outcome): void {
    release(this.outcomes[property]);
    this.set({ outcomes: { ...this.outcomes, [property]: outcome } });
  }

  /** The pixels of the screen that the picture gets; nothing when it has not many more. */
  #previewSizeFor({ width, height }: Size): Size | undefined {
    if (this.showsFullSize || !this.element) return undefined;
    const isShare = this.get("flex") || Number.isNaN(Number(this.width ?? 0));
    const place = isShare
      ? this.element.offsetWidth
      : scale(width, height, Number(this.width), Number(this.height)).width;
    const needed = Math.ceil(place * window.devicePixelRatio);
    return needed > 0 && width > TOLERANCE * needed ? { width: needed, height: 0 } : undefined;
  }

  /** Where no copy can be made, such as offline, the picture itself is shown. */
  async #makePreview(property: string, outcome: Outcome, size: Size): Promise<void> {
    const copy = await previewImage(outcome.address, size).catch(() => undefined);
    if (this.isDestroyed || this.outcomes[property]?.address !== outcome.address) return;
    this.#note(property, { ...outcome, preview: copy && URL.createObjectURL(copy) });
  }
}

function release(outcome: Outcome | undefined): void {
  if (outcome?.preview) URL.revokeObjectURL(outcome.preview);
}
