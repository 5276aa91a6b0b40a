/*
 * Builds the grid models for templates, for documents on the device and for documents on the
 * server. Each model reads from a shared collection, so a grid holds no records of its own. The
 * two document grids share their columns and differ in the field that dates a row. Where records
 * come from the server, the text of an empty grid depends on whether the user is signed in.
 */
import { observer } from "mobx-react-lite";
import type { Entity } from "../base/records/Entity";
import { undeclaredField } from "../base/records/Entity";
import type { Form } from "../data/documents/Form";
import { Forms } from "../data/documents/Forms";
import type { FormIO } from "../data/remoteForms/FormIO";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import type { Template } from "../data/templates/Template";
import { Templates } from "../data/templates/Templates";
import type { ColumnSettings } from "../ui/grid/columns/ColumnSettings";
import { dateColumn } from "../ui/grid/columns/kinds/dateColumn";
import { textColumn } from "../ui/grid/columns/kinds/textColumn";
import { GridModel } from "../ui/grid/GridModel";
import { GroupTitle } from "./GroupTitle";

/** Templates that new documents can be made of, by group. */
export function templateGrid(isSignedIn: () => boolean): GridModel<Template> {
  const grid = new GridModel<Template>({
    source: Templates,
    columns: [
      textColumn({ dataIndex: "name", text: "Template", flex: 1 }),
      textColumn({ dataIndex: "groupDefault", hidden: true }),
    ],
    hideHeaders: true,
    trackOver: true,
    emptyText: <FromServer isSignedIn={isSignedIn} what="templates" none="No templates yet." />,
    groupHeader: ({ value }) => <GroupTitle group={String(value)} />,
  });
  // A template needs both flags unset to be offered; one that is only read-only is left out as
  // well.
  grid.rows.filters.set("offered", ({ hidden, readOnly }) => !hidden && !readOnly);
  // Grouping takes a column of this grid, which is why `groupDefault` is among the columns
  // although it is hidden.
  grid.groupBy(grid.columns.find("groupDefault"));
  return grid;
}

/** What is kept on this device, the newest first. */
export function deviceGrid(): GridModel<Form> {
  return new GridModel<Form>({
    source: Forms,
    columns: [
      ...documentColumns<Form>("sortDate"),
      textColumn({ dataIndex: "dirty", text: "State", width: 94, render: (_, form) => stateOf(form) }),
    ],
    trackOver: true,
    emptyText: "Nothing is kept on this device.",
  });
}

/** The server's latest documents, in its order. */
export function serverGrid(isSignedIn: () => boolean): GridModel<FormIO> {
  return new GridModel<FormIO>({
    source: FormsRemote,
    columns: documentColumns<FormIO>("lastChange"),
    trackOver: true,
    emptyText: <FromServer isSignedIn={isSignedIn} what="documents" none="No documents found." />,
  });
}

/** Stands in an empty list of what comes from the server: signed out, nobody knows whether there is anything. */
const FromServer = observer(({ isSignedIn, what, none }: FromServerProps) => (
  <>{isSignedIn() ? none : `Sign in to see your ${what}.`}</>
));

interface FromServerProps {
  /**
   * A function, not a boolean: `FromServer` calls it while rendering, so the observer can follow a
   * sign-in. A boolean would be fixed when the grid is built.
   */
  isSignedIn: () => boolean;
  what: string;
  none: string;
}

/**
 * `date` names the field behind "Changed": `sortDate` on the device, `lastChange` on the server.
 * It is a plain string, so the compiler doesn't notice a misspelled one.
 */
function documentColumns<R extends Entity>(date: string): ColumnSettings<R>[] {
  return [
    textColumn({
      dataIndex: undeclaredField<R>("title"),
      text: "Title",
      flex: 2,
      minWidth: 100,
      cellWrap: true,
      emptyCellText: "Untitled",
    }),
    textColumn({
      dataIndex: undeclaredField<R>("templateId"),
      text: "Template",
      flex: 1,
      minWidth: 90,
      cellWrap: true,
      // Records hold only the template's id. The cell stays blank while no template with that id
      // is loaded.
      toText: (id: string) => Templates.findBy("templateId", id)?.name ?? "",
    }),
    dateColumn({ dataIndex: undeclaredField<R>(date), text: "Changed", width: 104 }),
  ];
}

function stateOf({ phantom, dirty }: Form): string {
  // Comes first, since a document that was never saved may be dirty too and should still read
  // "New".
  if (phantom) return "New";
  return dirty ? "Changed" : "Unchanged";
}
