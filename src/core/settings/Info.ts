import { compareVersions } from "../../base/text/compareVersions";
import { hash } from "../../base/values/ids";
import { browserFacts } from "../../platform/browser";
import { phoneShell } from "../../platform/phoneShell";
import { deployment } from "./deployment";

const DEFAULT_BRAND = "vexo";

const oldestBrowsers: Record<string, string> = {
  Chrome: "92",
  ChromeMobile: "92",
  ChromeiOS: "92",
  Edge: "92",
  Firefox: "90",
  Opera: "78",
  Safari: "15.4",
};

/** What the page says about itself. */
export interface PageFacts {
  address: URL;
  userAgent?: string;
  productDomain: string;
  objectDatabase: boolean;
  secure: boolean;
}

/** The platform that the application runs on, as found at start. */
export class PlatformFacts {
  readonly version = "5.0.2";
  /** The word that names the logo. */
  readonly branding: string;
  /** Whether the application can run here. */
  readonly compatible: boolean;
  /** Whether the page came by https, or from its own machine. */
  readonly secure: boolean;
  /** Whether the page was opened to hand the user over to the help desk. */
  readonly redirect: boolean;

  readonly browserName: string;
  readonly browserVersion: string;
  readonly os: string;
  readonly device: string;

  readonly phoneShell: boolean;
  readonly camera: boolean;
  /** Whether pictures of the album can be chosen in a file dialog. */
  readonly supportsNativeFileDialog: boolean;
  /** Whether the device file store can save a file straight from its path. */
  readonly supportsBinaryFileSystemAPI: boolean;

  /** The device's id, known once the phone shell is ready. */
  uuid = "";

  /** Answers the signed-in user's id; the session service sets it. */
  currentUserId: () => string = () => "";

  constructor(page = currentPage()) {
    const browser = browserFacts(page.userAgent);
    this.browserName = browser.name;
    this.browserVersion = browser.version;
    this.os = browser.os;
    this.device = browser.device;

    this.branding = brandOf(page.address);
    this.secure = page.secure;
    this.redirect = page.address.search.includes("zendesk-sso");

    const shell = phoneShell();
    this.phoneShell = shell !== undefined;
    this.camera = this.phoneShell;
    this.compatible = this.phoneShell || canRun(browser, page);
    this.supportsNativeFileDialog = shell?.windows ?? true;
    this.supportsBinaryFileSystemAPI = !shell?.windows;
    shell?.ready.then(() => {
      this.uuid = shell.deviceId;
    });
  }

  /** A text that tells this device from others. */
  getSystemUUID(): string {
    if (this.uuid) return this.uuid;
    return hash(this.device + this.os + this.browserName + this.browserVersion + this.currentUserId());
  }
}

/** The platform facts. */
export const Info = new PlatformFacts();

function currentPage(): PageFacts {
  return {
    address: new URL(globalThis.location?.href ?? "http://localhost"),
    productDomain: deployment.productDomain,
    objectDatabase: "indexedDB" in globalThis,
    secure: globalThis.isSecureContext ?? false,
  };
}

function canRun(browser: { name: string; version: string }, page: PageFacts): boolean {
  const oldest = oldestBrowsers[browser.name];
  if (!oldest || compareVersions(browser.version, oldest) < 0) return false;
  if (browser.name === "Safari" && !`.${page.address.hostname}`.endsWith(`.${page.productDomain}`))
    return false;
  return page.objectDatabase && page.secure;
}

/** The word becomes part of a path, so only letters, digits and hyphens count. */
function brandOf(address: URL): string {
  const brand = address.searchParams.get("branding") ?? address.hostname.split(".").at(-2) ?? DEFAULT_BRAND;
  return /^[A-Za-z0-9-]*$/.test(brand) ? brand : DEFAULT_BRAND;
}
