import { Info } from "../../../core/settings/Info";
import { Component, type ComponentEvents, optional, registerType, settings } from "../../../ui/Component";
import { type Icon, storedIcon } from "../../../ui/icons";
import { type ButtonKind, buttonKinds } from "./buttonKinds";

const buttonSettings = {
  text: optional<string>(),
  /** Takes the place of the kind's own icon: a code point in hexadecimal digits, such as "f067". */
  icon: optional<string>(),
  iconColor: optional<string>(),
};

export interface ButtonEvents extends ComponentEvents {
  printlabel: [];
  mergeform: [];
  invitepartner: [];
}

/** A small button on a page. It emits an event, and the form does the work. */
export class FormButton extends settings(buttonSettings, Component) {
  declare readonly emits: ButtonEvents;

  get glyph(): Icon {
    return storedIcon(this.icon) ?? this.kind.glyph;
  }

  /** What the button is called where it shows no text. */
  get label(): string {
    return this.text || this.kind.label;
  }

  get tip(): string | undefined {
    return this.tooltip ?? (this.text ? undefined : this.label);
  }

  /** A press would do nothing. */
  get isInert(): boolean {
    return this.isDisabled || (this.isReadOnly && !this.kind.worksReadOnly);
  }

  press(): void {
    if (!this.isInert) this.fire(this.kind.event ?? "click");
  }

  protected get kind(): ButtonKind {
    return buttonKinds[this.type];
  }
}

const types = ["location", "vexo-formlink", "shortcut", "printlabel", "mergeform", "invitepartner"];
for (const type of types) registerType(type, FormButton);

/** Scans a code into a field, with the phone application's scanner. */
class BarcodeButton extends FormButton {
  override get isInert(): boolean {
    return !Info.phoneShell || super.isInert;
  }

  override get tip(): string | undefined {
    return Info.phoneShell ? super.tip : "Scanning needs the phone app.";
  }
}

registerType("barcode", BarcodeButton);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    location: typeof FormButton;
    "vexo-formlink": typeof FormButton;
    shortcut: typeof FormButton;
    printlabel: typeof FormButton;
    mergeform: typeof FormButton;
    invitepartner: typeof FormButton;
    barcode: typeof FormButton;
  }
}
