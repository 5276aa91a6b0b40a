export interface BrowserFacts {
  /** "Chrome", "ChromeMobile", "ChromeiOS", "Edge", "Firefox", "Opera", "Safari" or another browser's own name. */
  name: string;
  version: string;
  os: OperatingSystem | "";
  device: "Desktop" | "Tablet" | "Phone";
}
type OperatingSystem = "Android" | "Blackberry" | "iOS" | "Linux" | "Mac" | "Windows";

/** The first that matches counts, since most browsers also name those that they descend from. Samsung's is Chrome, too. */
const browsers: [name: string, version: RegExp][] = [
  ["Edge", /\b(?:Edg|EdgA|EdgiOS|Edge)\/([\d.]+)/],
  ["Opera", /\b(?:OPR|OPT)\/([\d.]+)/],
  ["Firefox", /\b(?:Firefox|FxiOS)\/([\d.]+)/],
  ["ChromeiOS", /\bCriOS\/([\d.]+)/],
  ["ChromeMobile", /\bAndroid\b.*\bChrome\/([\d.]+)/],
  ["Chrome", /\b(?:Headless)?Chrome\/([\d.]+)/],
  ["Safari", /\bVersion\/([\d.]+).*\bSafari\//],
];

const systems: [name: OperatingSystem, sign: RegExp][] = [
  ["Android", /Android/],
  ["Blackberry", /BlackBerry|BB10|PlayBook/],
  ["iOS", /iPhone|iPad|iPod/],
  ["Linux", /Linux|CrOS/],
  ["Mac", /Macintosh/],
  ["Windows", /Windows/],
];

/** The browser and its device, as the user agent describes them. */
export function browserFacts(
  userAgent = globalThis.navigator?.userAgent ?? "",
  touchPoints = globalThis.navigator?.maxTouchPoints ?? 0,
): BrowserFacts {
  // An iPad calls itself a Mac; but no Mac has a touch screen.
  const iPad = /iPad/.test(userAgent) || (/Macintosh/.test(userAgent) && touchPoints > 1);
  return {
    ...nameAndVersion(userAgent),
    os: iPad ? "iOS" : operatingSystem(userAgent),
    device: iPad ? "Tablet" : deviceKind(userAgent),
  };
}

function nameAndVersion(userAgent: string): Pick<BrowserFacts, "name" | "version"> {
  for (const [name, pattern] of browsers) {
    const version = pattern.exec(userAgent)?.[1];
    if (version) return { name, version };
  }
  return { name: "", version: "" };
}

function operatingSystem(userAgent: string): BrowserFacts["os"] {
  return systems.find(([, sign]) => sign.test(userAgent))?.[0] ?? "";
}

function deviceKind(userAgent: string): BrowserFacts["device"] {
  if (/iPhone|iPod|BlackBerry|BB10|Mobile/.test(userAgent)) return "Phone";
  if (/Android|PlayBook/.test(userAgent)) return "Tablet";
  return "Desktop";
}
