import { registerType, settings } from "../Component";
import { BaseField } from "./BaseField";

/** Shows a text as a QR code. Nothing can be typed into it, and nothing is ever wrong with it. */
export class QRCode extends settings({ color: "#000000" }, BaseField) {
  override showErrors(): void {}

  protected override findErrors(): string[] {
    return [];
  }

  protected override isSame(one: unknown, other: unknown): boolean {
    return this.valueToRaw(one) === this.valueToRaw(other);
  }
}

registerType("vexo-qrcode", QRCode);

declare module "../components/types" {
  interface ComponentTypes {
    "vexo-qrcode": typeof QRCode;
  }
}
