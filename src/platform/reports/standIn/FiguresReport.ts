/*
 * Draws counted documents as a bar chart in an iframe, with buttons for filters, bookmarks and
 * pages beside it. Those buttons and `reload` go through `#go`, which updates `#place`, asks the
 * server and stores the outcome in `#answer`. `#draw` then rebuilds the frame's whole content from
 * that state, so nothing in the frame has to be kept in step by hand. `updateSettings` only draws
 * again, without a request.
 */
import type { EmbedConfiguration, EmbeddedReport, ReportModels } from "../ReportClient";
import styles from "./figuresReport.css?inline";

export const models: ReportModels = {
  TokenType: { Embed: 1 },
  ViewMode: { View: 0, Edit: 1 },
  Permissions: { Read: 0, ReadWrite: 1 },
};

/** What the embed address answers: documents, counted in several ways. */
interface Figures {
  name: string;
  total: number;
  templates: { templateId: string; name: string }[];
  pages: { name: string; bars: { label: string; count: number }[] }[];
}

/** A page of bars in a frame. Each step queries the server again: nothing works once the token has run out. */
export class FiguresReport implements EmbeddedReport {
  readonly #frame = make("iframe", { title: "Report" });
  #token: string;
  /**
   * `page` is an index into the `pages` of the answer, while `templateId` is sent with the
   * request.
   */
  #place = { page: 0, templateId: "" };
  /** The figures, or why there are none. */
  #answer: Figures | string = "Loading...";
  #showsBookmarks = false;
  /**
   * The number of the latest request, by which `#go` recognises answers that come too late.
   */
  #turn = 0;

  constructor(
    element: HTMLElement,
    private readonly configuration: EmbedConfiguration,
  ) {
    this.#token = configuration.accessToken;
    // The frame has to be in the page before anything is drawn, as an iframe has no document until
    // then.
    element.replaceChildren(this.#frame);
    void this.reload();
  }

  print(): void {
    this.#frame.contentWindow?.print();
  }

  reload(): Promise<void> {
    return this.#go({ page: 0, templateId: "" });
  }

  fullscreen(): Promise<void> {
    return this.#frame.requestFullscreen();
  }

  updateSettings({ panes }: Parameters<EmbeddedReport["updateSettings"]>[0]): void {
    this.#showsBookmarks = panes.bookmarks.visible;
    this.#draw();
  }

  /**
   * `#ask` reads the token anew for each request, so figures on show stay as they are and the next
   * step uses the new token. When a message stands in their place, the same place is asked for
   * again at once.
   */
  async setAccessToken(token: string): Promise<void> {
    this.#token = token;
    if (typeof this.#answer === "string") await this.#go({});
  }

  async #go(place: { page?: number; templateId?: string }): Promise<void> {
    const turn = ++this.#turn;
    // What `place` leaves out stays as it was: `{ page: 1 }` keeps the chosen template, and `{}`
    // repeats the last request.
    this.#place = { ...this.#place, ...place };
    // This also catches an answer that isn't JSON, so `#go` doesn't reject for a failed request,
    // and callers may ignore its promise.
    const answer = await this.#ask().catch(() => "The report service can't be reached.");
    // If request 1 is slow and a click starts request 2, `#turn` is 2 when answer 1 arrives. It is
    // dropped, and can't replace the figures of the newer place.
    if (turn !== this.#turn) return;
    this.#answer = answer;
    this.#draw();
  }

  async #ask(): Promise<Figures | string> {
    // A relative embed address is resolved against the page's own. `set` replaces a `templateId`
    // that the address already has and keeps its other parameters.
    const address = new URL(this.configuration.embedUrl, location.href);
    address.searchParams.set("templateId", this.#place.templateId);
    const headers = { authorization: `EmbedToken ${this.#token}` };
    const response = await fetch(address, { headers, credentials: "include" });
    const body = await response.json();
    return response.ok ? body : (body.message ?? "This report isn't available.");
  }

  #draw(): void {
    const page = this.#frame.contentDocument;
    if (!page) return;
    // Drawing replaces the button that was just pressed. Its id, such as "filter2", is the same in
    // the new content, so keyboard users get their focus back there.
    const focused = page.activeElement?.id;
    const answer = this.#answer;
    const content = typeof answer === "string" ? [make("p", { role: "alert" }, answer)] : this.#parts(answer);
    page.head.replaceChildren(make("style", {}, typefaces() + styles));
    page.body.replaceChildren(...content);
    if (focused) page.getElementById(focused)?.focus();
  }

  #parts(figures: Figures): Node[] {
    const { filterPaneEnabled, navContentPaneEnabled } = this.configuration;
    // Without `current`, as for the bookmarks, no index matches and no button appears pressed.
    const steps = (id: string, names: string[], go: (index: number) => unknown, current?: number) =>
      names.map((name, index) =>
        make(
          "button",
          { id: id + index, ariaPressed: String(index === current), onclick: () => go(index) },
          name,
        ),
      );
    // The added entry shifts the others by one: button 1 stands for `figures.templates[0]`. Both
    // the click and the search for the pressed button use this longer list, so their indexes
    // agree.
    const templates = [{ templateId: "", name: "All templates" }, ...figures.templates];
    const pages = figures.pages.map(({ name }) => name);
    const filters = steps(
      "filter",
      templates.map(({ name }) => name),
      (index) => this.#go({ templateId: templates[index].templateId }),
      templates.findIndex(({ templateId }) => templateId === this.#place.templateId),
    );
    // A bookmark sets page and template together, whereas a filter keeps the page and a page
    // button keeps the filter.
    const bookmarks = steps(
      "bookmark",
      pages.map((name) => `Everything, ${name.toLowerCase()}`),
      (page) => this.#go({ page, templateId: "" }),
    );
    const navigation = steps("page", pages, (page) => this.#go({ page }), this.#place.page);
    return [
      make("main", {}, this.#chart(figures), navContentPaneEnabled ? make("nav", {}, ...navigation) : ""),
      ...(filterPaneEnabled ? [make("aside", {}, make("h2", {}, "Filters"), ...filters)] : []),
      ...(this.#showsBookmarks ? [make("aside", {}, make("h2", {}, "Bookmarks"), ...bookmarks)] : []),
    ];
  }

  #chart({ name, total, pages }: Figures): Node {
    const { bars, name: way } = pages[this.#place.page];
    const most = Math.max(...bars.map(({ count }) => count));
    const rows = bars.map(({ label, count }) => {
      const bar = make("div", { className: "bar" });
      // The longest bar fills its cell: with counts of 5 and 20, `most` is 20 and the widths are
      // 25% and 100%.
      bar.style.width = `${(100 * count) / most}%`;
      return make("tr", {}, make("th", {}, label), make("td", {}, String(count)), make("td", {}, bar));
    });
    const isEdited = this.configuration.viewMode === models.ViewMode.Edit;
    return make(
      "article",
      {},
      isEdited ? make("p", { className: "note" }, "Editing. This sample report keeps no changes.") : "",
      make("h1", { contentEditable: String(isEdited) }, name),
      make("p", {}, make("strong", {}, String(total)), total === 1 ? " document" : " documents"),
      make("table", {}, make("caption", {}, way), ...rows),
    );
  }
}

/** The typefaces that the page has loaded, for its frame: fonts are declared in each document anew. */
function typefaces(): string {
  const rules = Array.from(document.styleSheets, ({ cssRules }) => [...cssRules]).flat();
  return rules
    .filter((rule) => rule instanceof CSSFontFaceRule)
    .map(({ cssText }) => cssText)
    .join("");
}

function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  // These are properties of the element, not attributes, hence `className` and `onclick` as a
  // function. Strings among the children become text nodes, so names from the server are never
  // read as markup.
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...children);
  return element;
}
