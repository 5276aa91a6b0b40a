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

export interface MicrosoftSignInPlugin {
  initialise(settings: MicrosoftSignInSettings): Promise<void>;
  /** Lets the user choose an account. */
  signIn(): Promise<{ idToken: string }>;
  signOut(): Promise<void>;
}

export interface MicrosoftSignInSettings {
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
