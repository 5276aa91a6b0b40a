import { type Component, optional, registerType, settings } from "../../../ui/Component";
import { Container, type ContainerEvents } from "../../../ui/components/Container";
import { type CheckedControl, canValidate, showsFile } from "../kinds";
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

interface PageEvents extends ContainerEvents {
  /** Its pictures have come, or failed. */
  load: [];
  skipchange: [skip: boolean];
  /** The keyboard is about to go on to the next field. */
  tab: [];
}

/** One page of a form. */
export class Page extends settings(pageSettings, Container) {
  declare readonly emits: PageEvents;

  /** Its components with data that are to be checked: those that can be seen. */
  getRelevantComponentsByState(): CheckedControl[] {
    const relevant = this.all((component) => Boolean(component.key) || component.type === "checkboxgroup");
    return relevant.filter((component) => !isOutOfSight(component)).filter(canValidate);
  }

  /** Whether pictures are still to come, which may move what stands around them. */
  get awaitsPictures(): boolean {
    return !this.loaded && this.all(showsFile, { madeOnly: true }).some(({ isLoading }) => isLoading);
  }

  /** Waits for the page's pictures. To be called once the page is drawn. */
  async monitorLoading(): Promise<void> {
    await watchMedia(this);
    if (this.isDestroyed) return;
    this.set({ loaded: true });
    this.fire("load");
  }

  protected override write(name: string, value: unknown): void {
    const changesSkip = name === "skip" && this.isReady && value !== this.skip;
    super.write(name, value);
    if (changesSkip) this.fire("skipchange", this.skip);
  }
}

/** Whether nobody sees the component: it is hidden, or something that it lies in, or its page is skipped. */
export function isOutOfSight(component: Component): boolean {
  for (let at: Component | undefined = component; at; at = at.owner)
    if (at.hidden || at.get("skip")) return true;
  return false;
}

registerType("page", Page);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    page: typeof Page;
  }
}
