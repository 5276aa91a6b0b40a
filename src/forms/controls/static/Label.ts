import { Component, optional, registerType, settings } from "../../../ui/Component";

/** A text on a page. It may hold markup. */
export class Label extends settings({ text: optional<string>() }, Component) {}

registerType("label", Label);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    label: typeof Label;
  }
}
