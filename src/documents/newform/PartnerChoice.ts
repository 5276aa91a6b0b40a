import { action, actionBound, computed, observableRef } from "mobx";
import type { SyncTarget } from "../../data/templates/TemplateService";

export type Partner = { id: string; name: string };

/** The partners that get a new document. They are added in a drop-down, which offers only those not chosen before. */
export class PartnerChoice {
  @observableRef accessor #available: readonly Partner[] = [];
  @observableRef accessor #added: readonly string[] = [];
  /** The ids that are ticked in the open drop-down. */
  @observableRef accessor ticked: readonly string[] = [];

  @computed get offered(): readonly Partner[] {
    return this.#available.filter(({ id }) => !this.#added.includes(id));
  }

  @computed get chosen(): readonly Partner[] {
    const ids = new Set([...this.#added, ...this.ticked]);
    return this.#available.filter(({ id }) => ids.has(id));
  }

  /** Starts anew, with none chosen. */
  @action
  offer(targets: readonly SyncTarget[]): void {
    this.#available = targets
      .map(({ clientId, tenantId, name }) => ({ id: clientId ?? tenantId, name }))
      .sort((a, b) => a.name.localeCompare(b.name));
    this.#added = [];
    this.ticked = [];
  }

  /** The drop-down has closed. */
  @actionBound
  keepTicked(): void {
    this.#added = [...this.#added, ...this.ticked];
    this.ticked = [];
  }

  @action
  remove(partner: Partner): void {
    this.keepTicked();
    this.#added = this.#added.filter((id) => id !== partner.id);
  }
}
