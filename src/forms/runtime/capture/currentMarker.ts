import { timestamp } from "../../../base/dates/times";
import { getCurrentLocation } from "../../../core/device/geolocation";
import type { CaptureMarker } from "./saveFileParams";

/** The time, and where the device is if it knows at once. */
export function currentMarker(): Promise<CaptureMarker> {
  return new Promise((resolve) =>
    getCurrentLocation(true, (fix) =>
      resolve({
        location: fix && { coordinates: [fix.longitude, fix.latitude] },
        timestamp: timestamp(),
      }),
    ),
  );
}
