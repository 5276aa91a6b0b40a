import type { FormEvents } from "../events";

export const captureEvents: FormEvents = {};
