/*
 * Builds a grid column of check boxes for one of the ticks of an attachment, with a box in the
 * header for the rows together. The cells show the row's own value, while the header works out its
 * state from the shown rows and passes a click on to `editing`.
 */
import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { CheckMark } from "../../ui/CheckMark";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import type { Attachment } from "./Attachment";
import type { Tick } from "./AttachmentEditing";
import type { AttachmentsController } from "./AttachmentsController";

interface Settings extends ColumnSettings<Attachment> {
  dataIndex: Tick;
  text: ReactNode;
  /** What the boxes say to those who can't see their header. */
  label: string;
}

/** Boxes for the attachments that the user may change, and one in the header for all of them. */
export function attachmentCheckColumn(
  window: AttachmentsController,
  { text, label, ...settings }: Settings,
): ColumnSettings<Attachment> {
  const { dataIndex } = settings;
  // The caller's settings come last and win: a width of 110 replaces the 140 here. `text` was
  // taken out of them before, or it would replace the header.
  return {
    align: "center",
    width: 140,
    toggles: true,
    sortable: false,
    filter: false,
    text: (
      <span className="attachment-ticks">
        {window.model.hasOwnAttachments && <TickAll window={window} tick={dataIndex} label={label} />}
        <span>{text}</span>
      </span>
    ),
    render: (value, row) =>
      row.isOpenToChanges && <CheckMark part="toggle" checked={Boolean(value)} label={label} />,
    ...settings,
  };
}

interface TickAllProps {
  window: AttachmentsController;
  tick: Tick;
  label: string;
}

const TickAll = observer(({ window, tick, label }: TickAllProps) => {
  const { editing, model } = window;
  // Rows closed to changes don't count: two open rows with a tick and a closed one without make
  // this true. So does a list without open rows.
  const isAll = model.shown.every((row) => !row.isOpenToChanges || row[tick]);
  const isBarred = !editing.canTickAll(tick);
  return (
    <button
      type="button"
      className="grid-tick-all"
      aria-label={`${label}: all`}
      disabled={isBarred}
      onClick={() => editing.tickAll(tick, !isAll)}
    >
      <CheckMark checked={isAll} disabled={isBarred} label="All rows" />
    </button>
  );
});
