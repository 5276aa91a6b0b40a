import type { DocumentContent } from "../entries/DocumentData";
import { fieldOf } from "../templates/fieldOf";
import { childrenOf, type PageComponent } from "../templates/PageComponent";
import { removeKeyIndices } from "../text/strings";
import { addToGroup } from "../values/groupBy";
import { ClosedForm } from "./ClosedForm";
import type { FormTemplate } from "./Derived";
import { readTable } from "./readRows";
import { keyInRow } from "./rowsOfKeys";
import { canHide } from "./rules";

export interface StoredDocument {
  readonly content: Omit<DocumentContent, "attachments">;
  readonly attachments: DocumentContent["attachments"];
}

/** A component that a rule can hide, or a table some of whose rows it can. */
interface Place {
  component: PageComponent;
  /** As for `ClosedForm.settingsOf`, without row indices. */
  key: string;
  hidesRows?: boolean;
}

/** Finds the values that a template's rules hide from whoever reads a document, by themselves or with what is around. */
export class HidingRules {
  /** By data key: for each component that shows the value, the places on the way to it that a rule can hide. */
  readonly #ways = new Map<string, Place[][]>();

  /** @param countsFixed also finds what the template hides without a rule */
  constructor(
    readonly template: FormTemplate,
    readonly countsFixed = false,
  ) {
    const ruled = new Set(template.conditionalStyles?.filter(canHide).flatMap(({ fields }) => fields));
    if (ruled.size > 0 || countsFixed)
      for (const page of template.pages ?? []) this.#note(page, "", [], ruled);
  }

  /** Tells the keys of a document's values and files that are hidden in it. */
  hiddenIn(document: StoredDocument): (dataKey: string) => boolean {
    const places = new HiddenPlaces(document, this.template);
    return (dataKey) => {
      const ways = this.#ways.get(fieldOf(removeKeyIndices(dataKey), this.#ways, ["-", "."])) ?? [];
      return ways.length > 0 && ways.every((way) => way.some((place) => places.hold(place, dataKey)));
    };
  }

  #note(component: PageComponent, path: string, around: readonly Place[], ruled: ReadonlySet<string>): void {
    const { xtype, key, itemId = "", shallow } = component;
    const place = path + (key || itemId);
    const canGo = ruled.has(place) || (this.countsFixed && component.hidden);
    const way = canGo ? [...around, { component, key: place }] : [...around];
    if (key) addToGroup(this.#ways, place, way);
    const below = key && !shallow ? `${place}.` : path;
    const hidesRows = xtype === "table" && [...ruled].some((field) => field.startsWith(below));
    const rowOf = (child: PageComponent): Place[] => {
      if (xtype === "table") return hidesRows ? [{ component, key: place, hidesRows }] : [];
      return below !== path && ruled.has(below) ? [{ component: child, key: below }] : [];
    };
    for (const child of childrenOf(component)) this.#note(child, below, [...way, ...rowOf(child)], ruled);
  }
}

/** What the rules hide in one document, found out when it is asked for: that takes longer than to read the values. */
class HiddenPlaces {
  #closed: ClosedForm | undefined;
  readonly #components = new Map<string, boolean>();
  readonly #rows = new Map<string, ReadonlySet<number>>();

  constructor(
    readonly stored: StoredDocument,
    readonly template: FormTemplate,
  ) {}

  /** Whether a value lies in such a place. */
  hold({ component, key, hidesRows }: Place, dataKey: string): boolean {
    const place = keyInRow(dataKey, key);
    if (hidesRows) {
      const rows = this.#rows.get(place) ?? this.#hiddenRowsOf(place, component);
      this.#rows.set(place, rows);
      return rows.has(Number.parseInt(dataKey.slice(place.length + 1), 10));
    }
    const isHidden = this.#components.get(place) ?? !this.#document.shown(component, place);
    this.#components.set(place, isHidden);
    return isHidden;
  }

  #hiddenRowsOf(place: string, table: PageComponent): ReadonlySet<number> {
    const { rows } = readTable(this.#document, place, table);
    return this.#document.hiddenRowsOf(place, Object.keys(rows).map(Number));
  }

  get #document(): ClosedForm {
    const { content, attachments } = this.stored;
    this.#closed ??= new ClosedForm({ ...content, attachments }, this.template);
    return this.#closed;
  }
}
