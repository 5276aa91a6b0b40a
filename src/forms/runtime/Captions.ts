import { captionOfRow } from "../../base/calculation/captionOfRow";
import { NameIndex } from "../../base/calculation/NameIndex";
import { namesIn } from "../../base/calculation/namesIn";
import { removeKeyIndices } from "../../base/text/strings";
import type { Component } from "../../ui/Component";
import { AttachmentButton } from "../controls/buttons/AttachmentButton";
import type { CheckedControl } from "../controls/kinds";
import { MediaField } from "../controls/media/MediaField";
import { Page } from "../controls/pages/Page";
import { DynamicPages } from "../controls/rows/DynamicPages";
import type { Repeatable } from "../controls/rows/Repeatable";
import type { OpenForm } from "./OpenForm";

/** Names repeated pages from their data: "Room {Counter}: {rooms.name}". */
export class Captions {
  readonly #pageSets = new NameIndex<Repeatable>();
  readonly #unnamed = new Set<Repeatable>();
  /** Repeated pages on which something has become valid or invalid. */
  readonly #unmarked = new Set<Page>();

  constructor(readonly form: OpenForm) {}

  /** Keeps the tabs of a new page set named from now on. Its pages don't exist yet. */
  follow(pageSet: Repeatable): void {
    const [pattern] = (pageSet.get("items") ?? []) as { caption?: string }[];
    const ownRows = `${removeKeyIndices(pageSet.dataKey ?? "")}.`; // a page that comes, goes or moves renames others
    for (const name of [ownRows, ...namesIn(pattern?.caption ?? "")]) this.#pageSets.add(name, pageSet);
    this.#unnamed.add(pageSet);
  }

  /** Names the tabs of new page sets, and those whose captions read something of the changed keys. */
  update(changedKeys: readonly string[]): void {
    if (this.#pageSets.isEmpty) return;
    const touched = changedKeys.flatMap((key) => [...this.#pageSets.touchedBy(key)]);
    const pageSets = new Set([...this.#unnamed, ...touched]);
    this.#unnamed.clear();
    for (const pageSet of pageSets) this.#show(pageSet);
  }

  /** Marks the tab of the repeated page around a component while anything on the page is invalid. */
  noteValidity(component: Component): void {
    const page = component.up((around) => around.owner instanceof DynamicPages);
    if (page instanceof Page) this.form.changes.during(() => this.#unmarked.add(page));
  }

  /** Marks what has been noted. A check of hundreds of fields judges their page once. */
  markPages(): void {
    for (const page of this.#unmarked) {
      page.set({ isInvalid: !page.getRelevantComponentsByState().every(isFaultless) });
    }
    this.#unmarked.clear();
  }

  #show(pageSet: Repeatable): void {
    pageSet.children.forEach((page, position) => {
      if (captionOf(page))
        page.set({ tabText: captionOfRow(this.form, captionOf(page), page.keyPath, position) });
    });
  }
}

/** Only those for files show what is wrong with them. */
function isFaultless(component: CheckedControl): boolean {
  const isForFiles = component instanceof MediaField || component instanceof AttachmentButton;
  return isForFiles ? component.validate() : component.isValid();
}

function captionOf(page: Component): string {
  return String(page.get("caption") ?? "");
}
