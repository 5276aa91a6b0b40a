/** How a phone shows what lies at an address. */
export interface AddressOpener {
  /** Within the application. */
  openInside(address: string, settings: InsideSettings): void;
  /** By whatever the phone has for it. */
  openOutside(address: string): void;
}

export interface InsideSettings {
  addressBar: boolean;
  navigationButtons: boolean;
  closeButton: string;
  scaling: boolean;
  spinner: boolean;
  /** The phone's own back button closes it. */
  backCloses: boolean;
  transition: "crossdissolve";
}
