import { action, observable } from "mobx";

/** A partner in the sharing window, with what the user wants to change about it. */
export class ListedPartner {
  /** Unknown until somebody has set it, which stands for unlocked. */
  @observable accessor locked: boolean | undefined;
  @observable accessor isNew: boolean;
  @observable accessor isDeleted = false;
  @observable accessor lockChanged = false;
  /** None while an invited partner hasn't answered. */
  readonly tenantId: string | undefined;
  readonly name: string;

  constructor(partner: { tenantId?: string; name?: string; locked?: boolean; isNew?: boolean }) {
    this.tenantId = partner.tenantId || undefined;
    this.name = partner.name ?? partner.tenantId ?? "";
    this.locked = partner.locked;
    this.isNew = partner.isNew ?? false;
  }

  /** The unsent change in a word. */
  get change(): "new" | "removed" | "locked" | "unlocked" | undefined {
    if (this.isNew) return "new";
    if (this.isDeleted) return "removed";
    if (!this.lockChanged) return undefined;
    return this.locked ? "locked" : "unlocked";
  }

  @action
  toggleLock(): void {
    this.locked = !this.locked;
    this.lockChanged = !this.lockChanged;
  }

  @action
  commit(): void {
    this.isNew = false;
    this.lockChanged = false;
  }
}
