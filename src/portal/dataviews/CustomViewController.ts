import { action, observable } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { decodeJson, sendPlain } from "../../base/transfer/http";
import { Account } from "../../core/session/Account";
import type { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import { DataViewService, type RowsSource } from "../../data/dataViews/DataViewService";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";

export interface CustomViewInputs extends RowsSource {
  dataView: DataViewInfo;
}

/** Shows a data view by a page that the company has published, in a sandbox, and hands it the rows. */
export class CustomViewController extends ViewController<CustomViewInputs> {
  /** The page's text, once it has been fetched. */
  @observable accessor text: string | undefined;
  @observable accessor isRendered = false;
  readonly frame: { current: HTMLIFrameElement | null } = { current: null };

  constructor(inputs: CustomViewInputs, parent?: AnyController) {
    super(inputs, parent);
    window.addEventListener("message", (event) => this.#hear(event), { signal: this.ended });
    void this.#orClose(() => this.#fetchPage());
  }

  /** A sandboxed page can only be asked to print itself. */
  print = () => this.#post({ command: "print" });

  async #fetchPage(): Promise<void> {
    await Account.ensureLogin();
    const base = this.inputs.dataView.customViewBaseUrl ?? "";
    const page = await readPage(`${base}/index.html`, this.ended);
    if (this.ended.aborted) return;
    if (page === undefined) {
      UI.ghostMsg("The page of this view can't be loaded.");
      return this.end();
    }
    this.text = page.replaceAll("{{customViewBaseUrl}}", () => base);
  }

  /** The page has no origin: its messages are known by its window. */
  @action
  #hear({ source, data }: MessageEvent): void {
    if (!source || source !== this.frame.current?.contentWindow || typeof data !== "string") return;
    const { command } = Object(decodeJson(data, true));
    if (command === "empty") this.#post({ command: "write", text: this.text });
    else if (command === "ready") void this.#orClose(() => this.#sendRows());
    else if (command === "rendered") this.isRendered = true;
    else if (command === "failed") this.end();
  }

  async #sendRows(): Promise<void> {
    const { dataView, formIds, formQuery } = this.inputs;
    const query = { dataViewId: dataView.dataViewId ?? "", formIds, formQuery, format: "nested" } as const;
    const { projection } = await DataViewService.query(query);
    this.#post({ command: "init", projection });
  }

  #post(message: object): void {
    this.frame.current?.contentWindow?.postMessage(JSON.stringify(message), "*");
  }

  async #orClose(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.end();
      reportFailure(error);
    }
  }
}

/** The address is whatever an administrator has typed: the request says nothing about the user. */
async function readPage(address: string, signal: AbortSignal): Promise<string | undefined> {
  const { href: url, protocol, origin } = Object.assign(document.createElement("a"), { href: address });
  if (protocol !== "https:" && !(protocol === location.protocol && origin === location.origin))
    return undefined;
  const { status, responseText } = await sendPlain({
    url,
    withCredentials: false,
    disableCaching: false,
    signal,
  });
  return status === 200 ? responseText : undefined;
}
