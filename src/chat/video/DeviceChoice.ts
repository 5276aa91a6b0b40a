import { observable, observableRef } from "mobx";

/** The text shown, and the device's id. */
type DeviceEntry = { t: string; v: string };

/** The devices of one kind, and which of them is used. */
export class DeviceChoice {
  @observableRef accessor entries: readonly DeviceEntry[] = [];
  @observable accessor selected: string | null = null;

  /** `use` returns whether the device is used afterwards. */
  constructor(
    readonly label: string,
    readonly use: (deviceId: string) => Promise<boolean>,
  ) {}

  /** Without the selected device, the default one takes over, or else the first. */
  async offer(devices: readonly Pick<MediaDeviceInfo, "deviceId" | "label">[]): Promise<void> {
    this.entries = devices.map(({ deviceId, label }, index) => ({
      t: label || `${this.label} ${index}`,
      v: deviceId,
    }));
    if (this.entries.some(({ v }) => v === this.selected)) return;
    const entry = this.entries.find(({ v }) => v === "default") ?? this.entries.at(0);
    if (entry) await this.choose(entry.v);
  }

  /** The selection changes only when the device really has. */
  async choose(deviceId: string): Promise<void> {
    if (deviceId !== this.selected && (await this.use(deviceId))) this.selected = deviceId;
  }
}
