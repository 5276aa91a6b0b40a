/*
 * Lays the relationships editor out as panes from left to right: the origins, the targets of the
 * selected origin, the settings of the chosen relationship, and the rows of one of its lists. Each
 * pane after the first appears only when the controller has something for it, so a choice on the
 * left opens or empties what is to its right. The components hold no state of their own: they read
 * the controller as observers and pass clicks back to it.
 */
import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { ToggleGroup } from "../../ui/buttons/ToggleGroup";
import { FormOfFields } from "../../ui/fields/Field";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Mask } from "../../ui/windows/Mask";
import { Window } from "../../ui/windows/Window";
import "../panes.css";
import { RelationshipsController } from "./RelationshipsController";
import { rowKinds } from "./RowGrid";
import "./relationships.css";
import { SettingsForm } from "./SettingsForm";

export default view(RelationshipsController, (editor: RelationshipsController) => (
  <Window
    title="Manage Template Relationships"
    fullScreen
    className="panes-window"
    onClose={() => editor.close()}
  >
    <div className="panes relationships">
      <Pane title="From this Template" className="relationship-list">
        <Grid grid={editor.originList} label="From this Template" />
        <AddTemplate disabled={editor.isLoadingOrigin} onClick={editor.addOrigin} />
      </Pane>
      <Targets editor={editor} />
      <Settings editor={editor} />
      <Rows editor={editor} />
    </div>
  </Window>
));

type Props = { editor: RelationshipsController };

/**
 * The constant type keeps the values as the literals that switchTo() accepts.
 */
const targetTypes = [
  {
    value: "global",
    text: "All (defaults)",
    tip: "Default settings for all templates not listed specifically.",
  },
  { value: "template", text: "Selected", tip: "Settings for specifically listed target templates." },
] as const;

const Targets = observer(({ editor }: Props) => {
  const { relationships, targetType, isLoadingOrigin } = editor;
  if (!relationships) return null;
  // Takes the place of the whole pane. Selecting the same origin in the first list loads it again,
  // as selectOrigin() lets a failed one through.
  if (relationships.hasFailed)
    return <p className="pane window-hint">Could not load. Select the template to try again.</p>;
  // While the origin loads, the choices and the button are disabled and the mask covers the pane,
  // as there are no targets yet to switch to or add to. An empty choice from the toggle is
  // ignored, because one of the two types has to stay selected.
  return (
    <Pane title="To this Template" className="relationship-list">
      <ToggleGroup
        label="Targets"
        vertical
        choices={targetTypes.map((choice) => ({ ...choice, disabled: isLoadingOrigin }))}
        value={targetType}
        onChange={(chosen) => chosen && editor.switchTo(chosen)}
      />
      {targetType === "template" && (
        <>
          <Grid grid={editor.targetList} label="To this Template" />
          <AddTemplate disabled={isLoadingOrigin} onClick={editor.addTarget} />
        </>
      )}
      <Mask text={isLoadingOrigin ? editor.loadingText : undefined} />
    </Pane>
  );
});

const Settings = observer(({ editor }: Props) => {
  const { draft, isFormUpdated, relationships } = editor;
  if (!draft) return null;
  // The key ties the fields to the draft's values, so another draft gets fresh fields instead of
  // those with the former entries. "Discard" is disabled for a new target, which has no saved
  // state to go back to; it is given up by removing it or by leaving it. "Save" is also disabled
  // while the origin is locked.
  return (
    <Pane title="Using these Settings" className="relationship-settings">
      <FormOfFields value={editor.form}>
        <SettingsForm key={draft.values.key} editor={editor} draft={draft} />
      </FormOfFields>
      <footer className="window-foot">
        <Button disabled={!isFormUpdated || draft.saved.isNew} onClick={editor.checkDiscardSettingsForm}>
          Discard
        </Button>
        <Button
          look="primary"
          disabled={!isFormUpdated || relationships?.isLocked}
          onClick={editor.saveSettings}
        >
          Save
        </Button>
      </footer>
    </Pane>
  );
});

const Rows = observer(({ editor }: Props) => {
  // Undefined if no list is chosen, and also while the relationship has no action, even if a list
  // was open before.
  const grid = editor.rowGrid;
  if (!grid) return null;
  const { title, addText } = rowKinds[grid.list];
  const close = (
    <IconButton glyph="xmark" label={`Close ${title}`} onClick={() => editor.showRows(undefined)} />
  );
  // Both keys matter. The empty span is made anew when the list changes, which calls its ref again
  // and scrolls the pane into view; a new draft of the same list leaves the scrolling alone. The
  // grid is made anew for another draft as well as for another list, so no state of the former
  // rows stays behind. "Add All" makes sense for mappings alone.
  return (
    <Pane title={title} className="relationship-rows" tool={close}>
      <span key={grid.list} ref={bringIntoView} />
      <Grid key={grid.draft.values.key + grid.list} grid={grid} label={title} />
      <footer className="window-foot">
        <Button glyph="plus" onClick={grid.addRow}>
          {addText}
        </Button>
        {grid.list === "map" && <Button onClick={editor.addAllFieldMappings}>Add All</Button>}
      </footer>
    </Pane>
  );
});

/** Where the panes don't fit side by side, the rows open out of sight. */
function bringIntoView(element: HTMLElement | null): void {
  // React also calls this with null when the span goes away. The parent is the section of the
  // pane, and "nearest" leaves the scrolling as it is if that is already in full view.
  element?.parentElement?.scrollIntoView({ block: "nearest", inline: "nearest" });
}

function Pane(props: { title: string; className: string; tool?: ReactNode; children: ReactNode }) {
  return (
    <section className={`pane ${props.className}`} aria-label={props.title}>
      <header>
        <h3>{props.title}</h3>
        {props.tool}
      </header>
      {props.children}
    </section>
  );
}

function AddTemplate(props: { disabled: boolean; onClick: () => unknown }) {
  return (
    <footer className="window-foot">
      <Button glyph="plus" {...props}>
        Add Template
      </Button>
    </footer>
  );
}
