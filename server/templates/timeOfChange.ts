import type { Template } from "../records/Template.ts";
import { laterThan } from "../store/laterThan.ts";

/**
 * Gives a template that is changed past its designer a new time, by which devices know that there is something new. While
 * somebody designs it, that would have the design refused: it gets the time with the design, or when it is given back.
 */
export function timeOfChange({ lastChange, lockedBy }: Template): Partial<Template> {
  return lockedBy ? { isNewer: true } : { lastChange: laterThan(lastChange) };
}

/** A template that nobody designs any more. */
export function givenBack({ lastChange, isNewer }: Template): Partial<Template> {
  return { lockedBy: undefined, isNewer: undefined, ...(isNewer && { lastChange: laterThan(lastChange) }) };
}
