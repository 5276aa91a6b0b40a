/** Whether the device itself knows that it has no connection. It may have none and not know. */
export function isOffline(): boolean {
  return globalThis.navigator?.onLine === false;
}
