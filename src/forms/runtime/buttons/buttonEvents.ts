import type { FormEvents } from "../events";

export const buttonEvents: FormEvents = {};
