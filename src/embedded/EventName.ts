/** Events of the page that both layers send and listen to. */
export const EventName = {
  /** `detail.activeMenuItem`: the settings to open. */
  goToSettingsPage: "goToSettingsPage",
  /** `detail.createdTaskId`: a new task that nobody is assigned to. */
  showNewUnassignedTask: "showNewUnassignedTask",
  /** `detail.message`: a text to show for a moment. */
  triggerGhostMessage: "triggerGhostMessage",
} as const;

interface EventDetails {
  goToSettingsPage: { activeMenuItem: string };
  showNewUnassignedTask: { createdTaskId: string };
  triggerGhostMessage: { message: string };
}

export function dispatchPageEvent<Name extends keyof EventDetails>(
  name: Name,
  detail: EventDetails[Name],
): void {
  window.dispatchEvent(new CustomEvent(EventName[name], { detail }));
}

/** Returns the function that stops listening. */
export function onPageEvent<Name extends keyof EventDetails>(
  name: Name,
  listener: (detail: EventDetails[Name]) => void,
): () => void {
  const hear = (event: Event) => listener((event as CustomEvent).detail);
  window.addEventListener(EventName[name], hear);
  return () => window.removeEventListener(EventName[name], hear);
}

/** The message is plain text: the main layer encodes it. */
export function showGhostMessage(message: string): void {
  dispatchPageEvent("triggerGhostMessage", { message });
}
