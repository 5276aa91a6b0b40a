import { action, observable } from "mobx";
import { Delay } from "../../base/dates/Delay";
import { Emitter } from "../../base/events/Emitter";
import { reportFailure } from "../../base/events/reportFailure";
import { RequestError } from "../../base/transfer/http";
import type { DocumentQuery } from "../../data/filters/DocumentQuery";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import type { SearchState } from "./SearchState";

/** A burst of changes makes one request, this many milliseconds after the last. */
const DELAY = 300;

/** Why no documents are shown. */
export type Illustration =
  | "START_SCREEN"
  | "NO_SEARCH_RESULT"
  | "NO_LINKED_FORM"
  | "NO_EXISTING_FORMS"
  | "NO_CONNECTION_ERROR"
  | "ERROR";

type Query = DocumentQuery | { form: readonly string[] };

/** The documents that a query found; nothing when it failed, never went out, or was overtaken by another. */
type Found = readonly FormIO[] | undefined;

interface LoaderEvents {
  /** A request goes out. */
  request: [];
}

/** Turns the search into requests for "FormsRemote". The last query that went out is the only one that counts. */
export class FormsLoader {
  readonly events = new Emitter<LoaderEvents>();
  /** Shown in place of the documents. */
  @observable accessor illustration: Illustration | undefined = "START_SCREEN";
  /** Linked documents are on their way: every other load is refused. */
  @observable accessor suspendLoadForms = false;
  /** What the last request was for. */
  askedFor: string | undefined;
  readonly #delay = new Delay();
  #underWay: Promise<Found> | undefined;

  /** `signedIn` is the sign-in gate: it fails when the user turns back. */
  constructor(
    readonly search: SearchState,
    readonly signedIn: () => Promise<void>,
  ) {}

  /** Goes on where the last browser left off: with its documents, or else by asking for them again. */
  start(): void {
    if (this.suspendLoadForms) return;
    if (this.isListed && !FormsRemote.isLoading) this.#showResult();
    else if (!this.search.isEmpty || FormsRemote.lastParams) void this.loadForms({ force: true });
  }

  /** Restarts the delayed load. */
  onFilterChange(): void {
    this.#delay.start(() => void this.loadForms(), DELAY);
  }

  /** Loads the search at once, also the same one again: there may be new documents. What is on its way is enough. */
  loadNow(): Promise<Found> {
    this.cancelDelayed();
    return this.loadForms({ force: !FormsRemote.isLoading });
  }

  cancelDelayed(): void {
    this.#delay.cancel();
  }

  /** Loads the search. The query that went out last is not sent again unless forced, even if it failed. */
  async loadForms({ force = false } = {}): Promise<Found> {
    return this.suspendLoadForms ? undefined : this.#load(() => this.search.getFormQuery(), force);
  }

  /** Loads just these documents. The search stays as it is. */
  async loadLinked(form: readonly string[]): Promise<Found> {
    this.cancelDelayed();
    this.#suspend(true);
    try {
      return await this.#load(() => ({ form }), !FormsRemote.isLoaded);
    } finally {
      this.#suspend(false);
    }
  }

  /** Whether the list is that of this search, or of a link that was followed meanwhile. */
  get isListed(): boolean {
    return FormsRemote.isLoaded && FormsRemote.listedFor === this.#purposeOf(FormsRemote.lastParams);
  }

  /** Whether the listed documents were asked for by their ids, not by the search. */
  get showsLinked(): boolean {
    return FormsRemote.lastParams?.form !== undefined;
  }

  /** Whether the listed documents are what the search finds as it stands, whichever saved filter it belongs to. */
  get showsSearch(): boolean {
    const { isLoaded, isLoading, lastParams } = FormsRemote;
    return (
      isLoaded && !isLoading && JSON.stringify({ ...lastParams, queryId: null }) === this.search.conditions
    );
  }

  /** Forgets the documents and their query. */
  @action
  reset(): void {
    this.cancelDelayed();
    FormsRemote.reset();
    this.illustration = "START_SCREEN";
  }

  async #load(queryOf: () => Query, force: boolean): Promise<Found> {
    if (!force && JSON.stringify(queryOf()) === JSON.stringify(FormsRemote.lastParams))
      return this.#underWay ?? (FormsRemote.isLoaded ? FormsRemote.records : undefined);
    try {
      await this.signedIn();
    } catch (refusal) {
      this.#illustrate(refusal ? failureOf(refusal) : "START_SCREEN");
      return undefined;
    }
    this.#underWay = this.#request({ ...queryOf() });
    return this.#underWay;
  }

  async #request(params: Record<string, unknown>): Promise<Found> {
    this.#illustrate(undefined);
    this.events.fire("request");
    this.askedFor = this.#purposeOf(params);
    const failure = await FormsRemote.load({ params }).then(() => undefined, failureOf);
    if (FormsRemote.lastParams !== params) return undefined;
    this.#underWay = undefined;
    if (failure) this.#illustrate(failure);
    else this.#showResult();
    return failure ? undefined : FormsRemote.records;
  }

  /** Another search ends the list of a link, too. */
  #purposeOf({ form }: Record<string, unknown> = {}): string {
    return JSON.stringify([form, this.search.conditions]);
  }

  #showResult(): void {
    if (FormsRemote.records.length) this.#illustrate(undefined);
    else if (this.showsLinked) this.#illustrate("NO_LINKED_FORM");
    else this.#illustrate(this.search.hasAnyFilter ? "NO_SEARCH_RESULT" : "NO_EXISTING_FORMS");
  }

  @action
  #illustrate(illustration: Illustration | undefined): void {
    this.illustration = illustration;
  }

  @action
  #suspend(isSuspended: boolean): void {
    this.suspendLoadForms = isSuspended;
  }
}

function failureOf(error: unknown): Illustration {
  reportFailure(error);
  return error instanceof RequestError && !error.status ? "NO_CONNECTION_ERROR" : "ERROR";
}
