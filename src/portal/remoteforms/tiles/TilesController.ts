import { computed } from "mobx";
import type { MouseEvent } from "react";
import { viewState } from "../../../base/page/viewState";
import type { FormIO } from "../../../data/remoteForms/FormIO";
import { FormsRemote } from "../../../data/remoteForms/FormsRemote";
import type { RemoteFormsController } from "../RemoteFormsController";

const STATE_ID = "rf-tiles";

/** Feeds the tiles with the listed records themselves, so that a change redraws one tile. Their ticks are the list's. */
export class TilesController {
  /** How far the tiles are scrolled, also while they aren't drawn. */
  scrollY = 0;
  /** Known once it has been scrolled. */
  #scrollArea: Element | undefined;

  constructor(readonly browser: RemoteFormsController) {
    if (browser.loader.isListed) this.scrollY = viewState.load<{ scrollY: number }>(STATE_ID)?.scrollY ?? 0;
    browser.whenEnded(() => viewState.save(STATE_ID, { scrollY: this.scrollY }));
  }

  /** Another list whenever documents come or go. */
  @computed get forms(): readonly FormIO[] {
    return FormsRemote.records.slice();
  }

  get selectedForms(): readonly FormIO[] {
    return this.browser.list.selected;
  }

  viewForm = (_: MouseEvent, form: FormIO): void => {
    void this.browser.viewForm(form);
  };

  showContextMenu = ({ currentTarget }: MouseEvent, form: FormIO): void => {
    void this.browser.list.showContextMenu(form, currentTarget);
  };

  onSelectedFormsChange = (forms: readonly FormIO[]): void => {
    this.browser.list.selection.select(forms);
  };

  onScroll = ({ target }: { target: EventTarget }): void => {
    this.#scrollArea = target as Element;
    this.scrollY = this.#scrollArea.scrollTop;
  };

  scrollToTop(): void {
    this.scrollY = 0;
    this.#scrollArea?.scrollTo(0, 0);
  }
}
