import { Info } from "../../../core/settings/Info";
import { registerType } from "../../../ui/Component";
import { FormButton } from "./FormButton";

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
