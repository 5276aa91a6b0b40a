/*
 * Lays out the window in which a printer is picked and the pages and number of copies are set. It
 * keeps no state of its own: the fields are bound to the controller's "pages" and "copies", the
 * buttons call its methods, and canPrint decides whether Print can be pressed.
 */
import { Button } from "../../ui/buttons/Button";
import { Field } from "../../ui/fields/Field";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { MOST_COPIES, PrintLabelController } from "./PrintLabelController";
import { PAGES } from "./pagesToPrint";
import "./printLabel.css";

/**
 * The mask for single characters and the pattern for the whole text do different work: "1,"
 * consists of permitted characters but does not match PAGES. The upper limit of copies is the
 * constant that canPrint compares with, so field and button agree.
 */
export default view(PrintLabelController, (dialog: PrintLabelController) => (
  <Window
    title="Print Label"
    width={320}
    origin={dialog.inputs.origin}
    onClose={() => dialog.close()}
    submitsOnEnter
    buttons={
      <Button look="primary" disabled={!dialog.canPrint} onClick={dialog.print}>
        Print
      </Button>
    }
  >
    <div className="print-label">
      <Grid grid={dialog.grid} label="Printers" className="print-label-printers" />
      <Button look="text" className="print-label-edit" pressed={dialog.editMode} onClick={dialog.toggleEdit}>
        {dialog.editMode ? "Done" : "Edit"}
      </Button>
      <div className="print-label-pages">
        <Field
          type="textfield"
          label="Pages"
          labelAlign="left"
          labelWidth={92}
          width={206}
          tooltip="Specify pages to print, e.g. 3-5"
          emptyText="All"
          maskRe={/[\d,-]/}
          regex={PAGES}
          regexText="Pages range is invalid. Use e.g. 1-3,5,7-9"
          bind={[dialog, "pages"]}
        />
        <span>out of {dialog.inputs.pagesTotal}</span>
      </div>
      <Field
        type="numberfield"
        label="Copies"
        labelAlign="left"
        labelWidth={92}
        width={226}
        tooltip="Print multiple sets of pages"
        allowDecimals={false}
        minValue={1}
        maxValue={MOST_COPIES}
        hideTrigger={false}
        bind={[dialog, "copies"]}
      />
    </div>
  </Window>
));
