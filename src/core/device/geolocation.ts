import { clock } from "../../base/dates/clock";
import { raise } from "../../base/events/raise";
import { UI } from "../../ui/UI";

/** Where the device is, with the accuracy in metres. */
export type Fix = Pick<GeolocationCoordinates, "latitude" | "longitude" | "accuracy">;

const CHECK_EVERY = 1000;
const OLDEST_FIX = 60_000;
const LONGEST_WAIT = 300;

/**
 * Watches the position for at least the shortest wait, which makes it more exact, and at most the longest.
 * Fails when there is none by then. Waits are in milliseconds.
 */
export function getLocation(shortestWait: number, longestWait: number, silent = false): Promise<Fix> {
  const { geolocation } = navigator;
  if (!geolocation) return Promise.reject(new Error("This device can't tell its position."));

  return new Promise((resolve, reject) => {
    const start = clock.now();
    let fix: Fix | undefined;

    const finish = () => {
      clock.clearTimeout(timer);
      geolocation.clearWatch(watch);
      if (fix && Number.isFinite(fix.longitude) && Number.isFinite(fix.latitude)) resolve(fix);
      else reject(new Error("The position is not known."));
    };
    const check = () => {
      if (fix || clock.now() - start >= longestWait) finish();
      else timer = clock.setTimeout(check, CHECK_EVERY);
    };

    let timer = clock.setTimeout(check, shortestWait);
    const watch = geolocation.watchPosition(
      ({ coords }) => {
        fix = coords;
      },
      (error) => {
        if (!silent) tell(error);
        finish();
      },
      { enableHighAccuracy: true, maximumAge: 0, timeout: longestWait },
    );
  });
}

/** Calls back once, soon: with a position at most a minute old, or with nothing. */
export function getCurrentLocation(silent: boolean, callback: (fix?: Fix) => void): void {
  const { geolocation } = navigator;
  if (!geolocation) {
    callback();
    return;
  }

  geolocation.getCurrentPosition(
    ({ coords }) => callback(coords),
    (error) => {
      if (!silent) tell(error);
      callback();
    },
    { enableHighAccuracy: true, maximumAge: OLDEST_FIX, timeout: LONGEST_WAIT },
  );
}

function tell(error: GeolocationPositionError): void {
  switch (error.code) {
    case 1:
      UI.ghostMsg("Location access denied.<br>Please change your settings.");
      break;
    case 2:
    case 3:
      UI.ghostMsg(`Location not available (${error.code})<br>Please try again.`);
      break;
    default:
      raise({ msg: `Location Error: ${error.message} (${error.code})` });
  }
}
