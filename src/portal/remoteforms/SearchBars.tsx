/*
 * Draws the controls that edit the search and the pills that sum it up. Nearly every control
 * writes to the shared SearchState with set and reads its value back from there, so fields, pills
 * and restored values stay in step. Loading isn't started by those writes here: the controller
 * watches the search conditions and starts a delayed load when they change. Enter and the refresh
 * button ask the loader or the browser directly. The filter fields come from a table of choices,
 * one multi-select for each entry.
 */
import { observer } from "mobx-react-lite";
import { formatDate } from "../../base/dates/formatDate";
import { EmbeddedHost } from "../../core/embedding/EmbeddedHost";
import { FormGroups } from "../../data/formGroups/FormGroups";
import { Partners } from "../../data/partners/Partners";
import type { Tag } from "../../data/tags/Tag";
import { Tags } from "../../data/tags/Tags";
import { distinctName, distinctTagName } from "../../data/templates/distinctName";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import type { UserProfile } from "../../data/users/UserProfile";
import { UserProfiles } from "../../data/users/UserProfiles";
import { Button, type ButtonProps } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import type { BaseField } from "../../ui/fields/BaseField";
import { isMobile } from "../../ui/fields/device";
import { Field } from "../../ui/fields/Field";
import { type ItemStore, type ListItem, valueIn } from "../../ui/fields/lists/items";
import { Glyph } from "../../ui/Glyph";
import { glyphOf, type IconName } from "../../ui/icons";
import { pageSize } from "../../ui/pageSize";
import { filterPills, userText } from "./filterPills";
import type { RemoteFormsController } from "./RemoteFormsController";
import type { SearchList, SearchState } from "./SearchState";

interface BarProps {
  browser: RemoteFormsController;
}

/** The controls that edit the search, and the pills that show it. */
export const SearchBars = observer(({ browser }: BarProps) => (
  <search className="portal-search-bars">
    <SearchBar browser={browser} />
    {browser.model.filterVisible && <FilterBars search={browser.search} />}
    <AppliedFilters browser={browser} />
  </search>
));

/**
 * The bar that stays visible when the filters are folded away. An emptied search term is stored as
 * null, not as an empty string. Enter loads at once and cancels the delayed load that typing has
 * started, so the same search isn't requested twice. A limit reaches the search only if the field
 * is valid: 2.5 fails the validator and leaves the last good limit in force, while an empty field
 * passes, as null counts as 0 there, and is stored as null.
 */
const SearchBar = observer(({ browser }: BarProps) => {
  const { model, search, loader } = browser;
  const { searchTerm, searchLimit } = search.values;
  // While an illustration is shown neither list nor tiles are in view, so there is nothing to
  // switch. The service level is the same condition by which the documents area allows tiles.
  const hasViewSwitch = Boolean(browser.inherited("currentUser")?.serviceLevel) && !loader.illustration;
  return (
    <div className="portal-filter-tb">
      {browser.inherited("codeScanVisible") && (
        <IconButton glyph="barcode" label="Scan a code" onClick={() => browser.onCodeScan()} />
      )}
      <Field
        type="searchfield"
        cls="search-term"
        ariaLabel="Search documents"
        emptyText={glyphOf("magnifying-glass") + searchHint(pageSize.width)}
        value={searchTerm ?? ""}
        onChange={(term: string) => search.set({ searchTerm: term || null })}
        field={(field) => field.on("specialkey", (_, { key }) => void (key === "Enter" && loader.loadNow()))}
      />
      <Field
        type="numberfield"
        cls="search-limit"
        width={75}
        ariaLabel="Limit"
        tooltip="How many documents are listed at most, the latest first."
        emptyText="Last 100"
        msgTarget="qtip"
        minValue={1}
        maxValue={10_000}
        validator={(limit) => (Number.isInteger(limit ?? 0) ? undefined : "Whole numbers only")}
        validateOnChange
        value={searchLimit}
        onChange={(limit: number | null, field: BaseField) =>
          field.isValid() && search.set({ searchLimit: limit ?? null })
        }
      />
      <BarButton
        text="Refresh"
        glyph="arrows-rotate"
        textFrom={640}
        onClick={() => browser.forceLoadForms()}
      />
      <IconButton
        glyph="sliders"
        label="Show filters"
        pressed={model.filterVisible}
        onClick={() => browser.onToggleAdvancedFilter()}
      />
      {hasViewSwitch && (
        <div className="view-type-toggle">
          <EmbeddedHost
            componentName="VexoRemoteFormsViewTypeToggle"
            props={{
              selectedView: model.formViewType,
              disabled: model.expandedFormId,
              // Sets the flag alone. The documents area picks its card by it, and the search stays
              // untouched.
              onListViewButtonClick: () => model.set({ formViewType: "grid" }),
              onTileViewButtonClick: () => model.set({ formViewType: "tiles" }),
            }}
          />
        </div>
      )}
    </div>
  );
});

/**
 * Picks the longest hint that fits the page width: 600 gives the full sentence, 450 the short one,
 * and 400 none, which leaves just the magnifying glass. The leading space parts the text from that
 * glyph, which the caller puts in front.
 */
function searchHint(width: number): string {
  if (width >= 520) return " Use * for unknown search values";
  return width >= 420 ? " Use * for unknown" : "";
}

/**
 * Describes one multi-select of the filter bar. Whatever isn't taken out by name in MultiSelect is
 * handed on to the field as it is, so a property added here ends up there too.
 */
interface Choice {
  /**
   * The key in the search values that the chosen ids are stored under. It also serves as React
   * key, as CSS class and as key of savedOnly, so two entries must not share it.
   */
  list: SearchList;
  word: string;
  glyph: IconName;
  store: ItemStore;
  /**
   * Names the record field whose value goes into the search. Records where it is empty aren't
   * offered.
   */
  valueField: string;
  /**
   * Replaces the default "name". Leave it out rather than set it to undefined, which would
   * override the default as well.
   */
  displayField?: string;
  drawItem?: (item: ListItem) => string | undefined;
}

/**
 * The cast is unchecked, here and in the two functions below: each must be paired with the store
 * that holds its kind of record.
 */
const drawUser = (user: ListItem) => userText(user as UserProfile);

const drawTemplate = (template: ListItem) => distinctName(template as Template);

const drawTag = (tag: ListItem) => distinctTagName(tag as Tag);

/**
 * The order here is the order on the screen. Tags and Missing Tags draw on the same store but fill
 * separate lists of the search, so one tag can be picked in both.
 */
const choices: readonly Choice[] = [
  {
    list: "searchOwners",
    word: "Users",
    glyph: "users",
    store: UserProfiles,
    valueField: "userId",
    drawItem: drawUser,
  },
  {
    list: "searchSync",
    word: "Partners",
    glyph: "share",
    store: Partners,
    valueField: "clientId",
    displayField: "shortName",
  },
  { list: "searchTags", word: "Tags", glyph: "tags", store: Tags, valueField: "tagId", drawItem: drawTag },
  {
    list: "searchNTags",
    word: "Missing Tags",
    glyph: "tags",
    store: Tags,
    valueField: "tagId",
    drawItem: drawTag,
  },
  {
    list: "searchFormGroups",
    word: "Groups",
    glyph: "hashtag",
    store: FormGroups,
    valueField: "formGroupId",
  },
  {
    list: "searchTemplates",
    word: "Templates",
    glyph: "file-lines",
    store: Templates,
    valueField: "templateId",
    drawItem: drawTemplate,
  },
];

const FilterBars = observer(({ search }: { search: SearchState }) => {
  // Called as a plain function, not rendered as a component, so its reads of the search count as
  // those of FilterBars and redraw it. A picked date is stored as text in the format "Y-m-d"; a
  // cleared field gives null, which the && passes on unchanged.
  const day = (name: "searchStart" | "searchEnd", word: string) => (
    <Field
      type="datefield"
      emptyText={word}
      msgTarget="qtip"
      value={search.values[name]}
      onChange={(date: Date | null) => search.set({ [name]: date && formatDate(date, "Y-m-d") })}
    />
  );
  return (
    <div className="portal-filter-tb portal-filter-fields">
      {day("searchStart", "From")}
      {day("searchEnd", "To")}
      {choices.map((choice) => (
        <MultiSelect key={choice.list} search={search} {...choice} />
      ))}
    </div>
  );
});

/**
 * The entry's remaining properties are spread after displayField, so that Partners can replace
 * "name" with "shortName"; the props after the spread can't be replaced by an entry. A cleared
 * field reports null, which is stored as an empty list because other code reads the length and
 * first item of these lists. savedOnly is declared further down, which works since it is read only
 * on rendering.
 */
const MultiSelect = observer(({ search, list, word, glyph, ...items }: Choice & { search: SearchState }) => (
  <div className={`filter-choice ${list}`}>
    <Glyph code={glyph} />
    <Field
      type="vexo-multiselect"
      displayField="name"
      {...items}
      itemFilter={savedOnly[list]}
      ariaLabel={word}
      emptyText={word}
      editable={!isMobile}
      value={search.values[list]}
      onChange={(ids: string[] | null) => search.set({ [list]: ids ?? [] })}
    />
  </div>
));

/** What the server doesn't know yet can't be searched for. */
const savedOnly = Object.fromEntries(
  choices.map(({ list, valueField }) => [list, (item: ListItem) => Boolean(valueIn(item, valueField))]),
);

const AppliedFilters = observer(({ browser }: BarProps) => {
  const { model, search, loader } = browser;
  // A list opened by a link was asked for by ids, so pills of the search would describe something
  // else. The search itself is kept, and its pills return once the list is no longer that of a
  // link.
  const pills = loader.showsLinked ? [] : filterPills(search.values, model.filterVisible);
  // The buttons go along with the pills: with none there is nothing to save or clear.
  if (!pills.length) return null;
  // Each pill carries the change that undoes it, so removing one is an ordinary write to the
  // search. Field Search needs exactly one template, since onFieldSearch takes the first in the
  // list and would pass over a second.
  return (
    <div className="portal-filter-tb portal-applied-filters">
      <ul className="portal-remoteforms-filter-status" aria-label="Applied filters">
        {pills.map(({ key, text, removal }) => (
          <li key={key} className="portal-remoteforms-filter-pill">
            <span>{text}</span>
            <button type="button" aria-label={`Remove ${text}`} onClick={() => search.set(removal)}>
              <Glyph code="xmark" />
            </button>
          </li>
        ))}
      </ul>
      {search.values.searchTemplates.length === 1 && (
        <BarButton
          text="Field Search"
          look="text"
          glyph="magnifying-glass-plus"
          onClick={() => browser.onFieldSearch()}
        />
      )}
      <BarButton text="Save As" look="text" glyph="floppy-disk" onClick={() => browser.filters.onSaveAs()} />
      <BarButton
        text="Clear Filters"
        look="text"
        glyph="xmark"
        className="clear-filters"
        onClick={() => browser.clearAdvancedFilters()}
      />
    </div>
  );
});

/** A button that shows only its icon where the page is narrower than `textFrom`. */
const BarButton = observer(
  ({ text, textFrom = 768, ...button }: ButtonProps & { text: string; textFrom?: number }) =>
    pageSize.width >= textFrom ? (
      <Button {...button}>{text}</Button>
    ) : (
      <Button {...button} aria-label={text} tip={text} data-icon-only />
    ),
);
