/** What differs from one installation to the next. Empty texts: not offered there. */
export interface Deployment {
  /** Base of every request, with its last slash. */
  apiUrl: string;
  /** The application's own address, with its last slash. */
  originUrl: string;
  krylUrl: string;
  /** The domain under which the application and its API are served. */
  productDomain: string;
  supportUrl: string;
  helpDeskUrl: string;
  /** Who makes the application, and the line that they sign it with. */
  makerName: string;
  makerNotice: string;
  termsUrl: string;
  supportEmail: string;
  /** The application's id at the Microsoft identity platform. */
  microsoftClientId: string;
  /** The map service, without a last slash: for the world, and for users in China. */
  mapHost: string;
  chinaMapHost: string;
}

declare global {
  /** Set by the page's settings file. */
  var vexoSettings: Partial<Deployment> | undefined;
}

const { origin, hostname } = globalThis.location ?? new URL("http://localhost");

export const deployment: Readonly<Deployment> = {
  apiUrl: `${origin}/api/`,
  originUrl: `${origin}/`,
  krylUrl: `${origin}/kryl/`,
  // All of the host's name but its first word.
  productDomain: hostname.slice(hostname.indexOf(".") + 1),
  supportUrl: "",
  helpDeskUrl: "",
  makerName: "Vexo",
  makerNotice: "© Vexo. All rights reserved.",
  termsUrl: "",
  supportEmail: "",
  microsoftClientId: "",
  mapHost: origin,
  chinaMapHost: origin,
  ...globalThis.vexoSettings,
};
