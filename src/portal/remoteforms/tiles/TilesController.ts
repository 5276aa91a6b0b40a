import { computed } from "mobx";
import type { MouseEvent } from "react";
import { viewState } from "../../../base/page/viewState";
import type { FormIO } from "../../../data/remoteForms/FormIO";
import { FormsRemote } from "../../../data/remoteForms/FormsRemote";
import type { FormEntry } from "../../../embedded/tiles/FormTile";
import { templateIconOf } from "../../lists/documentFacts";
import type { RemoteFormsController } from "../RemoteFormsController";

const STATE_ID = "rf-tiles";

/** A document as a tile reads it. It is no copy: a change of the document redraws its tile and no other. */
class Tile implements FormEntry {
  constructor(readonly form: FormIO) {}

  get formId(): string {
    return this.form.formId ?? "";
  }

  get thumbnail(): string | undefined {
    return this.form.thumbnail;
  }

  get faIconUnicode(): string {
    return templateIconOf(this.form);
  }

  get templateName(): string | undefined {
    return this.form.templateName;
  }

  get title(): string | undefined {
    return this.form.title;
  }

  get sortDate(): string | undefined {
    return this.form.sortDate;
  }
}

/** Feeds the tiles with the listed documents. Their ticks are those of the list. */
export class TilesController {
  /** How far the tiles are scrolled, also while they aren't drawn. */
  scrollY = FormsRemote.isLoaded ? (viewState.load<{ scrollY: number }>(STATE_ID)?.scrollY ?? 0) : 0;
  /** Known once it has been scrolled. */
  #scrollArea: Element | undefined;
  readonly #tiles = new WeakMap<FormIO, Tile>();

  constructor(readonly browser: RemoteFormsController) {
    browser.whenEnded(() => viewState.save(STATE_ID, { scrollY: this.scrollY }));
  }

  @computed get forms(): readonly Tile[] {
    return FormsRemote.records.map((form) => this.#tileOf(form));
  }

  @computed get selectedForms(): readonly Tile[] {
    return this.browser.list.selected.map((form) => this.#tileOf(form));
  }

  viewForm = (_: MouseEvent, { form }: Tile): void => {
    void this.browser.viewForm(form);
  };

  showContextMenu = ({ currentTarget }: MouseEvent, { form }: Tile): void => {
    void this.browser.list.showContextMenu(form, currentTarget);
  };

  onSelectedFormsChange = (tiles: readonly Tile[]): void => {
    this.browser.list.selection.select(tiles.map(({ form }) => form));
  };

  onScroll = ({ target }: { target: EventTarget }): void => {
    this.#scrollArea = target as Element;
    this.scrollY = this.#scrollArea.scrollTop;
  };

  scrollToTop(): void {
    this.scrollY = 0;
    this.#scrollArea?.scrollTo(0, 0);
  }

  #tileOf(form: FormIO): Tile {
    const tile = this.#tiles.get(form) ?? new Tile(form);
    this.#tiles.set(form, tile);
    return tile;
  }
}
