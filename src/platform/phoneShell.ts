import type { AddressOpener } from "./AddressOpener";
import type { SharedStorage } from "./sharedStorage";

/** What the phone application offers to the page that runs in it. */
export interface PhoneShell {
  /** Whether it is the edition for Windows. */
  readonly windows: boolean;
  /** Known once the device is ready. */
  readonly deviceId: string;
  /** Settles when the device's own functions can be used. */
  readonly ready: Promise<void>;
  onBackButton(listener: () => void): void;
  exit?(): void;
  readonly statusBar?: { show(): void; hide(): void };
  /** The address under which the page may load a file of the device. */
  toPageAddress?(fileAddress: string): string;
  readonly microsoftSignIn?: MicrosoftSignInPlugin;
  readonly files?: DeviceFiles;
  readonly sharedStorage?: SharedStorage;
  readonly opener?: AddressOpener;
  readonly camera?: DeviceCamera;
  readonly album?: DeviceAlbum;
  readonly barcodeScanner?: BarcodeScanner;
  readonly contacts?: ContactPicker;
}

/** The files in the application's own folder on the device. */
export interface DeviceFiles {
  /** The edition for Windows can only write texts. */
  write(name: string, content: Blob | string): Promise<void>;
  read(name: string): Promise<Blob | string>;
  exists(name: string): Promise<boolean>;
  remove(name: string): Promise<void>;
  /** Where a file lies on the device. */
  addressOf(name: string): string;
  /** Takes a file from elsewhere on the device. */
  copyFrom(address: string, name: string): Promise<void>;
  moveFrom(address: string, name: string): Promise<void>;
}

/** Its functions return nothing when the user gives up. */
interface DeviceCamera {
  /** Where the picture lies on the device. The edition for Windows returns its content as base64 text. */
  takePicture(settings: PictureSettings): Promise<string | undefined>;
  /** The path of a video that the user chooses. */
  pickVideo(): Promise<string | undefined>;
  /** The path of a new video of at most this many seconds. A failure has a `code`. */
  recordVideo(settings: { duration: number }): Promise<string | undefined>;
}

export interface PictureSettings {
  source: "camera" | "library";
  camera: "back" | "front";
  encoding: "jpeg";
  /** In percent. */
  quality: number;
  /** It is reduced to fit, in pixels. */
  targetWidth: number;
  targetHeight: number;
  correctOrientation: boolean;
  saveToPhotoAlbum: boolean;
  /** The user may crop it. */
  allowEdit: boolean;
}

export interface DeviceAlbum {
  /** Lets the user choose pictures. None when they give up. */
  pick(limits: AlbumLimits): Promise<readonly AlbumPicture[]>;
  /** Writes a smaller copy with the picture's `quality`, and returns its path. */
  compress(picture: AlbumPicture): Promise<string>;
}

interface AlbumLimits {
  /** 100: pictures only. */
  selectMode: number;
  maxSelectCount: number;
  /** In bytes, each. */
  maxSelectSize: number;
}

export interface AlbumPicture {
  path: string;
  /** In percent. */
  quality?: number;
}

interface BarcodeScanner {
  scan(settings: { showTorchButton: boolean }): Promise<ScannedCode>;
}

export interface ScannedCode {
  text: string;
  /** The kind of code, such as "QR_CODE". */
  format: string;
  cancelled?: boolean;
}

interface ContactPicker {
  /** Lets the user choose one contact. Nothing when they give up. */
  pick(): Promise<{ emails?: readonly { value: string }[] | null } | undefined>;
}

interface MicrosoftSignInPlugin {
  initialise(settings: MicrosoftSignInSettings): Promise<void>;
  /** Lets the user choose an account. */
  signIn(): Promise<{ idToken: string }>;
  signOut(): Promise<void>;
}

interface MicrosoftSignInSettings {
  clientId: string;
  scopes: string[];
  authorities: { type: string; audience: string; cloudInstance: string; default: boolean }[];
}

declare global {
  var vexoPhoneShell: PhoneShell | undefined;
}

/** The phone application around the page; nothing in a browser. */
export function phoneShell(): PhoneShell | undefined {
  return globalThis.vexoPhoneShell;
}
