/*
 * Shows the translatable texts of a template as rows and the languages as columns, and stores what
 * is entered. An update notes its languages in #unsaved, and the save itself waits for a pause.
 * #saveList then removes rows that have lost their component, rebuilds the noted languages and
 * keeps the others as stored. When the controller ends or the page hides, a waiting save is done
 * at once.
 */
import { action, observableRef } from "mobx";
import { Delay } from "../../../base/dates/Delay";
import { whenPageHides } from "../../../base/page/whenPageHides";
import { Collection } from "../../../base/records/Collection";
import { undeclaredField } from "../../../base/records/Entity";
import { Languages } from "../../../data/languages/Languages";
import type { LanguageSelection } from "../../../data/languages/localeMenu";
import type { Template } from "../../../data/templates/Template";
import type { Column } from "../../../ui/grid/columns/Column";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import { type AnyController, ViewController } from "../../../ui/screens";
import { UI } from "../../../ui/UI";
import { EditorGrid } from "../EditorGrid";
import {
  convertDataToTranslations,
  convertTranslationsToData,
  fieldOf,
  isTranslatable,
  languageOf,
  originalsOf,
  TranslationRow,
} from "./translationRows";

/** Changes are stored when none has followed for so many milliseconds. */
const PAUSE = 300;
const NOT_PARSED = "Some records wasn't parsed";

/** The texts of a template, with a column for each language that they are translated into. */
export class TranslationsController extends ViewController<{ template: Template }> {
  readonly template = this.inputs.template;
  /**
   * Worked out once for the life of the controller. Rows are built from it and later checked
   * against it.
   */
  readonly #originals = originalsOf(this.template.pages);
  /** The languages that the next store builds anew. The first one takes all, and drops what has lost its component. */
  readonly #unsaved = new Set(Object.keys(this.template.translations));
  readonly #saving = new Delay();
  /** The languages whose columns are shown. */
  @observableRef accessor trMenuSelection: LanguageSelection = Object.fromEntries(
    Languages.records.map(({ code }) => [code, Object.hasOwn(this.template.translations, code)]),
  );

  readonly grid: EditorGrid<TranslationRow> = new EditorGrid<TranslationRow>({
    source: new Collection(TranslationRow),
    store: () => this.#saveLater(),
    rowsForPaste: (...paste) => this.#rowsForPaste(...paste),
    emptyText: "No texts to translate",
    columns: [
      {
        dataIndex: "path",
        text: "Field",
        width: 180,
        minWidth: 20,
        readOnly: true,
        cellClass: () => "grid-blank",
        cellTip: String,
      },
      { dataIndex: "name", text: "Original Name", flex: 1, minWidth: 200, readOnly: true },
      ...Languages.records.map(({ code, name }) =>
        textColumn<TranslationRow>({
          dataIndex: undeclaredField<TranslationRow>(fieldOf(code)),
          text: name,
          flex: 1,
          minWidth: 200,
          hidden: !this.trMenuSelection[code],
          editor: { ariaLabel: name },
        }),
      ),
    ],
  });

  constructor(inputs: { template: Template }, parent?: AnyController) {
    super(inputs, parent);
    const { template, grid } = this;
    // A function rather than a value, since each save puts a new object into the template.
    const stored = () => template.translations;
    const read = () => convertTranslationsToData(stored(), this.#originals);
    const written = () => convertDataToTranslations(grid.source.records, Object.keys(stored()));
    grid.show({ stored, read, written }, this.ended);
    this.grid.source.events.on("update", (_row, fields) => {
      // The fields of the language columns are made by fieldOf, and languageOf leads back to the
      // code.
      for (const field of fields) this.#unsaved.add(languageOf(field));
    });
    this.whenEnded(() => {
      // Completing the edit comes first, because its text can start the very delay that the next
      // line looks for.
      grid.editing.complete();
      this.#saveWaiting();
    });
    whenPageHides(() => this.#saveWaiting(), { first: true, until: this.ended });
  }

  /** A language that is unticked loses its texts. */
  @action
  selectLanguages(selection: LanguageSelection): void {
    const { columns, source, editing } = this.grid;
    editing.reset();
    for (const [code, isTicked] of Object.entries(selection)) {
      // Languages whose tick hasn't changed are passed over, so their texts stay untouched.
      if (isTicked === this.trMenuSelection[code]) continue;
      const field = fieldOf(code);
      columns.find(field)?.change({ hidden: !isTicked });
      // A newly ticked language has nothing to clear, and rows without a text in it are left out.
      const filled = isTicked ? [] : source.records.filter((row) => row.get(field));
      source.batch(() => filled.forEach((row) => void row.setByName({ [field]: null })));
      // Showing a column, or hiding an empty one, changes no texts and needs no save.
      if (filled.length > 0) this.#saveLater();
    }
    // Assigned last, because the loop compares with the old selection, and as a whole, because
    // only the reference is observed.
    this.trMenuSelection = selection;
  }

  /** Lines that begin with their field go to its row, however a spreadsheet has sorted them. */
  #rowsForPaste(
    lines: readonly string[][],
    columns: readonly Column<TranslationRow>[],
    fromFocus: readonly TranslationRow[],
  ) {
    const byPath = new Map(this.grid.source.records.map((row) => [row.path, row]));
    const namesFields = columns[0].id === "path";
    const rows = lines.map(([path], at) => (namesFields ? byPath.get(path) : fromFocus[at]));
    // A line with an unknown path, or one past the last row, has no row. It stays undefined in the
    // result, so that the lines after it keep their places.
    if (rows.includes(undefined)) UI.ghostMsg(NOT_PARSED);
    return rows;
  }

  #saveLater(): void {
    this.#saving.start(() => this.#saveList(), PAUSE);
  }

  #saveWaiting(): void {
    // Without a pending delay there is nothing left to store.
    if (this.#saving.isPending) this.#saveList();
  }

  #saveList(): void {
    // When #saveWaiting calls this early, the delay is still running and would otherwise save a
    // second time.
    this.#saving.cancel();
    const { template } = this;
    const { source } = this.grid;
    const stale = source.records.filter((row) => !isTranslatable(row, this.#originals));
    if (stale.length > 0) UI.ghostMsg(NOT_PARSED);
    // Has to happen before the rows are converted, or the texts of the stale ones would be stored
    // again.
    source.remove(stale);

    const { translations: stored } = template;
    // Copied, because the set is cleared before the list is used for the last time.
    const languages = [...this.#unsaved];
    const built = convertDataToTranslations(source.records, languages);
    this.#unsaved.clear();
    // An unchanged result leaves the template as it is and doesn't mark it dirty. The comparison
    // depends on the order of keys too, so the same texts in another order count as a change.
    if (languages.every((code) => JSON.stringify(built[code]) === JSON.stringify(stored[code]))) return;
    // A language that was rebuilt without a result is dropped, while one that wasn't rebuilt
    // stays. With "de" and "fr" stored and only "de" rebuilt to nothing, "fr" alone remains.
    const kept = Object.entries({ ...stored, ...built }).filter(
      ([code]) => built[code] || !languages.includes(code),
    );
    template.set({ translations: Object.fromEntries(kept), dirty: true });
  }
}
