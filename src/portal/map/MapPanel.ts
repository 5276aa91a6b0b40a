import type { LoadMask } from "../../ui/windows/LoadMask";
import { UrlResolver } from "./MapHost";
import { MultiPointsView, type WithPoints } from "./MultiPointsView";

interface MapPanelSettings<R extends WithPoints> {
  mask: LoadMask;
  language?: string;
  /** A country's name, in capitals. */
  country?: string;
  /** A view has been made: its events can be listened to. */
  onViewCreated(view: MultiPointsView<R>, until: AbortSignal): void;
  /** The selection was changed on the map. */
  onSelection(record: R | undefined): void;
}

/** Holds records and a selected one, and shows them in a view, which is replaced with each new license key. */
export class MapPanel<R extends WithPoints> {
  view: MultiPointsView<R> | undefined;
  #records: readonly R[] = [];
  #selection: R | undefined;
  /** The selection is being handed in or out, and must not come back as a change. */
  #isHandingOver = false;

  constructor(private readonly settings: MapPanelSettings<R>) {}

  /** Puts a view into an element. Returns the function that ends it. */
  show(parent: HTMLElement, licenseKey: string): () => void {
    const { mask, language, country, onViewCreated, onSelection } = this.settings;
    const shown = new AbortController();
    const until = shown.signal;
    const element = parent.appendChild(document.createElement("div"));
    const getUrlResolver = () => new UrlResolver(language, country);
    const view = new MultiPointsView<R>({ element, licenseKey, mask, getUrlResolver, until });
    const handOut = (selected: R[]) =>
      this.#handOver(() => {
        this.#selection = selected.at(-1);
        onSelection(this.#selection);
      });
    this.view = view;
    view.events.on("selectionchange", handOut, until);
    onViewCreated(view, until);
    view.setRecords(this.#records);
    this.setSelection(this.#selection);
    return () => {
      shown.abort();
      element.remove();
      this.view = undefined;
    };
  }

  setRecords(records: readonly R[]): void {
    this.#records = records;
    this.view?.setRecords(records);
  }

  setSelection(record: R | undefined): void {
    this.#selection = record;
    this.#handOver(() => this.view?.selection.select(record ? [record] : []));
  }

  #handOver(work: () => void): void {
    if (this.#isHandingOver) return;
    this.#isHandingOver = true;
    try {
      work();
    } finally {
      this.#isHandingOver = false;
    }
  }
}
