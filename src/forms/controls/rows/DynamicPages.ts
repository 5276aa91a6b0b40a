import { html } from "../../../base/text/html";
import { type Component, optional, registerType, settings } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import type { Page } from "../pages/Page";
import { Repeatable } from "./Repeatable";

const pagesSettings = {
  toolbarAddText: optional<string>(),
  toolbarRemoveText: optional<string>(),
  /** The page that is shown. */
  activePage: optional<Component>(),
};

/** A page that repeats, as tabs. */
export class DynamicPages extends settings(pagesSettings, Repeatable) {
  override init(): void {
    super.init();
    this.set({ activePage: this.children[0] });
  }

  /** The text of a page's tab: made of its data, as soon as there is some. */
  tabTextOf(page: Component): string {
    const { tabText, caption } = page as Page;
    return (tabText ?? caption) || String(page.get("title") || "New page");
  }

  protected override showChild(page: Component): void {
    this.set({ activePage: page });
  }

  /** Adds a page and shows it. */
  addPage(): void {
    const page = this.addChild();
    if (page) this.set({ activePage: page });
  }

  /** Removes the page that is shown, after a question. */
  async confirmRemoveChild(): Promise<void> {
    const { activePage } = this;
    if (!activePage || !this.fire("beforedelete", [this.children.indexOf(activePage)])) return;
    const question = html`Delete "${this.tabTextOf(activePage)}"?`;
    if (!(await UI.confirmWarning("Confirm Delete", question)) || activePage.isDestroyed) return;
    if (this.children.length === 1) this.addChild();
    this.removeChild(activePage);
  }

  override removeChild(child: Component | number): void {
    const position = typeof child === "number" ? child : this.children.indexOf(child);
    super.removeChild(child);
    const isGone = !this.activePage || this.activePage.isDestroyed;
    if (isGone) this.set({ activePage: this.children[Math.min(position, this.children.length - 1)] });
  }
}

registerType("dynamicpages", DynamicPages);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    dynamicpages: typeof DynamicPages;
  }
}
