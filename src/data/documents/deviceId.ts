import { autoId } from "../../base/values/ids";

const KEY = "vexo-device";

/** Tells this device from others on which the same user works. None before it has taken a document. */
export function knownDeviceId(): string | undefined {
  return localStorage.getItem(KEY) ?? undefined;
}

export function deviceId(): string {
  const known = knownDeviceId();
  if (known) return known;
  const id = autoId();
  localStorage.setItem(KEY, id);
  return id;
}
