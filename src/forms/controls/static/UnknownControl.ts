import { raise } from "../../../base/events/raise";
import { Component, componentHooks, registerType } from "../../../ui/Component";

/** Keeps the place of a control that this version doesn't know. What a document holds for it stays. */
export class UnknownControl extends Component {}

/** Says in the place of a control that it can't be shown, so that the rest of the form works. */
export class BrokenControl extends UnknownControl {}

const reported = new Set<string>();

function reportOnce(msg: string, stack?: string): void {
  if (!reported.has(msg)) raise({ msg, stack, sourceClass: "UnknownControl" });
  reported.add(msg);
}

componentHooks.unknownType = (type) => {
  reportOnce(`Unknown control: ${type}`);
  return "unknowncontrol";
};

componentHooks.brokenType = (type, error) => {
  reportOnce(`Control ${type} can't be made: ${error}`, error instanceof Error ? error.stack : undefined);
  return "brokencontrol";
};

registerType("unknowncontrol", UnknownControl);
registerType("brokencontrol", BrokenControl);
