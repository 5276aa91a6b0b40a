/*
 * Shows one embedded report with its toolbar and the list to choose a report from.
 * EmbeddedBiController holds the state: which report is chosen, whether it can be or is being
 * edited, and the text of the mask. The views read that state and call the controller's methods;
 * the report itself is drawn by the report client, into an element handed over through a ref.
 */
import { observer } from "mobx-react-lite";
import { useRef } from "react";
import { Button } from "../../ui/buttons/Button";
import type { ComboBox } from "../../ui/fields/ComboBox";
import { Field } from "../../ui/fields/Field";
import { Toolbar } from "../../ui/layouts/Toolbar";
import { view } from "../../ui/screens";
import { Mask } from "../../ui/windows/Mask";
import { EmbeddedBiController } from "./EmbeddedBiController";
import "./reports.css";

/**
 * The inner element stays without React children, because its content belongs to the report
 * client.
 */
export default view(EmbeddedBiController, (tab: EmbeddedBiController) => (
  <div className="portal-embeddedbi">
    {tab.hasToolbar && <Tools tab={tab} />}
    <div ref={tab.report.render} className="portal-embeddedbi-view" />
    <Mask beside text={tab.report.mask.text} />
  </div>
));

const Tools = observer(({ tab }: { tab: EmbeddedBiController }) => {
  // Viewing with the right to edit gives Full Screen, Print, Reset All and Edit; editing gives
  // Reset All and Done; viewing without that right leaves Reset All alone.
  const offersEditing = tab.canEdit && !tab.isEditMode;
  // The methods are passed on detached from the tab, so they have to be bound to it.
  const commands = [
    { text: "Full Screen", glyph: "expand", run: tab.fullScreen, isShown: offersEditing },
    { text: "Print", glyph: "print", run: tab.print, isShown: offersEditing },
    { text: "Reset All", glyph: "rotate-right", run: tab.resetAll, isShown: true },
    { text: "Edit", glyph: "pen-to-square", run: tab.edit, isShown: offersEditing },
    { text: "Done", glyph: "check", run: tab.done, isShown: tab.isEditMode },
  ] as const;
  return (
    <Toolbar label="Report" iconsBelow={850}>
      <Button look="quiet" glyph="bookmark" pressed={tab.showsBookmarks} onClick={tab.toggleBookmarks}>
        Bookmarks
      </Button>
      {commands
        .filter(({ isShown }) => isShown)
        .map(({ text, glyph, run }) => (
          <Button key={text} look="quiet" glyph={glyph} onClick={run}>
            {text}
          </Button>
        ))}
      <ReportList tab={tab} />
    </Toolbar>
  );
});

/** Opening the list empties the field, ready for a search; left empty, it names the chosen report again. */
function ReportList({ tab }: { tab: EmbeddedBiController }) {
  const combo = useRef<ComboBox>(undefined);
  const prepare = (field: ComboBox) => {
    combo.current = field;
    // Text that is already being typed is kept, or opening the list would wipe out the search.
    field.on("expand", () => void (field.typedText || field.setValue(null)));
    // An unfinished search gives way to the report that is really shown.
    field.on("blur", () => void field.setValue(tab.resourceId));
  };
  // Only a press on the input itself opens the list from here; presses on other parts are left to
  // the field.
  return (
    <div onClickCapture={({ target }) => target instanceof HTMLInputElement && combo.current?.expand()}>
      <Field
        type="combo"
        ariaLabel="Report"
        width={250}
        store={tab.resourceStore}
        displayField="name"
        valueField="resourceId"
        forceSelection
        bind={[tab, "resourceId"]}
        field={prepare}
      />
    </div>
  );
}
