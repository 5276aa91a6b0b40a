import { raise } from "../../../base/events/raise";
import { Component, componentHooks, registerType } from "../../../ui/Component";

/** Keeps the place of a control that this version doesn't know. What a document holds for it stays. */
export class UnknownControl extends Component {}

const reported = new Set<string>();

componentHooks.unknownType = (type) => {
  if (!reported.has(type)) raise({ msg: `Unknown control: ${type}`, sourceClass: "UnknownControl" });
  reported.add(type);
  return "unknowncontrol";
};

registerType("unknowncontrol", UnknownControl);
