/** Events of the page that both layers send and listen to. */
export const EventName = {
  /** `detail.activeMenuItem`: the settings to open. */
  goToSettingsPage: "goToSettingsPage",
  /** `detail.createdTaskId`: a new task that nobody is assigned to. */
  showNewUnassignedTask: "showNewUnassignedTask",
  /** `detail.message`: a text to show for a moment. */
  triggerGhostMessage: "triggerGhostMessage",
} as const;
