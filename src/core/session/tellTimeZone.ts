import { ownTimeZone, TIME_ZONE_COOKIE } from "../../base/dates/timeZone";

/**
 * Tells the server whose day and time count in what it makes for the user. A cookie goes to our own server only, and with
 * every request. Devices travel while nobody looks at them.
 */
export function tellTimeZone(): void {
  const tell = () => {
    // biome-ignore lint/suspicious/noDocumentCookie: the newer way is unknown to many of the browsers that run Vexo.
    document.cookie = `${TIME_ZONE_COOKIE}=${encodeURIComponent(ownTimeZone())}; path=/; samesite=lax`;
  };
  tell();
  document.addEventListener("visibilitychange", tell);
}
