import { action, observableRef } from "mobx";
import type { ReactNode } from "react";
import { Collection } from "../../base/records/Collection";
import { text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { Component } from "../Component";
import type { ColumnSettings } from "../grid/columns/ColumnSettings";
import type { EditorSettings } from "../grid/editing/EditorSettings";
import { GridModel } from "../grid/GridModel";
import { editorOf } from "./editorOf";
import { renderValue } from "./renderValue";

/** How one property is named, shown and edited. What isn't given follows from its value. */
export interface PropertySettings {
  displayName?: string;
  group?: string;
  type?: "string" | "number" | "boolean" | "date";
  editor?: EditorSettings;
  renderer?: (value: unknown) => ReactNode;
  tip?: string;
}

/** One line: a property's name and its value. */
export class Property extends record(
  { name: text(""), displayName: text(""), group: text(""), value: value<unknown>() },
  { id: "name" },
) {}

interface PropertyGridSettings {
  /** The values by name. */
  source?: Readonly<Record<string, unknown>>;
  sourceConfig?: Readonly<Record<string, PropertySettings>>;
  nameColumnConfig?: ColumnSettings<Property>;
  valueColumnConfig?: ColumnSettings<Property>;
  hideHeaders?: boolean;
  /** Puts the properties of a group under its name. */
  grouped?: boolean;
  /** Its values are filled in one after the other, as in a table of a form. */
  isFilledIn?: boolean;
  /** The component that the grid belongs to: editors inherit its settings. */
  owner?: Component;
}

/** Names and values, each value with an editor of its own. Its changes are the grid's edit events. */
export class PropertyGrid {
  readonly properties = new Collection(Property);
  readonly grid: GridModel<Property>;
  @observableRef accessor #settings: Readonly<Record<string, PropertySettings>> = {};

  constructor({
    source = {},
    sourceConfig,
    grouped,
    isFilledIn,
    owner,
    hideHeaders,
    ...columns
  }: PropertyGridSettings) {
    this.grid = new GridModel<Property>({
      source: this.properties,
      owner,
      hideHeaders,
      isFilledIn,
      columnLines: true,
      columns: [this.#nameColumn(columns.nameColumnConfig), this.#valueColumn(columns.valueColumnConfig)],
    });
    if (grouped) this.grid.rows.grouping = { id: "group", value: ({ group }) => group };
    this.setSource(source, sourceConfig);
  }

  /** The present values by name. */
  getSource(): Record<string, unknown> {
    return Object.fromEntries(this.properties.records.map(({ name, value }) => [name, value]));
  }

  /** Shows other properties, in the order of their names in the source. One that stays goes on being edited. */
  @action
  setSource(
    source: Readonly<Record<string, unknown>>,
    sourceConfig: Readonly<Record<string, PropertySettings>> = this.#settings,
  ): void {
    this.#settings = sourceConfig;
    this.properties.commit(); // loading leaves what the user has changed
    this.properties.loadData(
      Object.entries(source).map(([name, value]) => {
        const { displayName = name, group = "" } = this.#settingsOf(name);
        return { name, displayName, group, value };
      }),
    );
  }

  setProperty(name: string, value: unknown): void {
    this.properties.records.find((property) => property.name === name)?.set({ value });
  }

  #settingsOf(name: string): PropertySettings {
    return this.#settings[name] ?? {};
  }

  #nameColumn(settings: ColumnSettings<Property> = {}): ColumnSettings<Property> {
    return {
      dataIndex: "displayName",
      text: "Name",
      flex: 1,
      minWidth: 100,
      cellTip: (_, { name }) => this.#settingsOf(name).tip,
      ...settings,
    };
  }

  #valueColumn(settings: ColumnSettings<Property> = {}): ColumnSettings<Property> {
    return {
      dataIndex: "value",
      text: "Value",
      flex: 1,
      minWidth: 100,
      sortable: false,
      render: (value, { name }) => (this.#settingsOf(name).renderer ?? renderValue)(value),
      editor: ({ name, value }) => editorOf(this.#settingsOf(name), value),
      ...settings,
      prepareEditor: (field, property) => {
        field.set({ ariaLabel: property.displayName });
        settings.prepareEditor?.(field, property);
      },
    };
  }
}
