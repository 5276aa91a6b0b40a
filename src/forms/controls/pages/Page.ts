import { type Component, optional, registerType, settings } from "../../../ui/Component";
import { Container } from "../../../ui/components/Container";
import { showsFile } from "../../runtime/controls";
import { watchMedia } from "./watchMedia";

const pageSettings = {
  isTemplatePage: true,
  /** The page's name in the navigation; the tab's on a repeated page, with placeholders for data. */
  caption: optional<string>(),
  /** Left out of navigation and checks. */
  skip: false,
  /** Leaves room below the last field, so that it can be scrolled up from under a keyboard. */
  scrollSpacer: true,
  /** Pictures and drawings have come, or failed. */
  loaded: false,
  /** What the tab of a repeated page says. */
  tabText: optional<string>(),
  isInvalid: false,
};

/** One page of a form. Events: load (page), skipchange (page, skip). */
export class Page extends settings(pageSettings, Container) {
  /** Its components with data: those to check, and those that nobody sees. */
  getRelevantComponentsByState(): { validate: Component[]; hidden: Component[] } {
    const relevant = this.all((component) => Boolean(component.key) || component.type === "checkboxgroup");
    const hidden = relevant.filter((component) => this.skip || isHiddenWithin(this, component));
    const unseen = new Set(hidden);
    return {
      hidden,
      validate: relevant.filter((component) => !unseen.has(component) && "validate" in component),
    };
  }

  /** Whether pictures are still to come, which may move what stands around them. */
  get awaitsPictures(): boolean {
    return (
      !this.loaded &&
      this.all(showsFile, { madeOnly: true }).some((part) => showsFile(part) && part.isLoading)
    );
  }

  /** Waits for the page's pictures. To be called once the page is drawn. */
  async monitorLoading(): Promise<void> {
    await watchMedia(this);
    if (this.isDestroyed) return;
    this.set({ loaded: true });
    this.fire("load", this);
  }

  protected override write(name: string, value: unknown): void {
    const changesSkip = name === "skip" && this.isReady && value !== this.skip;
    super.write(name, value);
    if (changesSkip) this.fire("skipchange", this, value);
  }
}

function isHiddenWithin(page: Component, component: Component): boolean {
  for (let at: Component | undefined = component; at && at !== page; at = at.owner)
    if (at.hidden) return true;
  return false;
}

registerType("page", Page);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    page: typeof Page;
  }
}
