/*
 * Draws the tools of the drawing window. They keep no state of the drawing: color and tool are
 * written to the field, where the sketch reads them at the next press, so a stroke under way keeps
 * what it began with. Taking a photo, rotating and clearing flush the sketch, so that a stroke
 * still waiting to be stored isn't left behind. A locked photo hides the buttons that would
 * replace or turn it.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Button } from "../../../../ui/buttons/Button";
import { create } from "../../../../ui/Component";
import { ComponentView } from "../../../../ui/components/ComponentView";
import { Glyph } from "../../../../ui/Glyph";
import type { Icon } from "../../../../ui/icons";
import { CaptureButtons } from "../popup/CaptureButtons";
import { RotateButton } from "../popup/RotateButton";
import type { DrawingField } from "./DrawingField";
import { eraseDrawing } from "./eraseDrawing";

interface DrawingToolsProps {
  field: DrawingField;
  /** Takes over a chosen photo. */
  change: (files: File[]) => void;
}

/** Everything that can be done with a drawing beside drawing on it. */
export const DrawingTools = observer(({ field, change }: DrawingToolsProps) => {
  const take = (fromAlbum: boolean) => {
    field.flush();
    field.fire("takephoto", fromAlbum);
  };
  return (
    <>
      {!field.srcLock && (
        <>
          <CaptureButtons field={field} media="image" take={take} pick={change} />
          <RotateButton field={field} onRotate={() => field.flush()} />
        </>
      )}
      <ColorTool field={field} />
      <ToolMenu field={field} />
      <Button look={LOOK} glyph="trash-can" onClick={() => void eraseDrawing(field)}>
        Clear
      </Button>
    </>
  );
});

/**
 * May stand below `DrawingTools`, which reads it only when drawn, after the module has run.
 */
const LOOK = "quiet";

const ColorTool = observer(({ field }: { field: DrawingField }) => {
  // Made once per mount with the color the field has then; later choices go from the button to the
  // field.
  const [button] = useState(() => {
    const made = create("vexo-colorbutton", { text: "Color", color: field.color });
    made.on("select", (_, color) => field.set({ color }));
    return made;
  });
  return <ComponentView component={button} />;
});

const ToolMenu = observer(({ field }: { field: DrawingField }) => {
  const { glyph, outlined } = toolOf(field);
  const entries = () =>
    drawingTools.map(({ tool, text, ...icon }) => ({
      text,
      icon: <Glyph code={icon.glyph} outlined={icon.outlined} />,
      // There must be something to pin it to, and those on a picture of the template can't be written.
      disabled: tool === "note" && (field.isEmpty || field.srcLock),
      run: () => field.set({ tool }),
    }));
  return (
    <Button look={LOOK} startIcon={<Glyph code={glyph} outlined={outlined} />} menu={entries}>
      Tool
    </Button>
  );
});

/** What the user can draw with, as templates name it. */
interface DrawingTool {
  readonly tool: string;
  readonly text: string;
  readonly glyph: Icon;
  readonly outlined?: boolean;
}

/**
 * The order is that of the menu. The pen must stay first, because `toolOf` falls back to the first
 * entry. The names must match those in `Sketch` and `drawTool`, where an unknown one draws like
 * the pen.
 */
const drawingTools: readonly DrawingTool[] = [
  { tool: "", text: "Pen", glyph: "pencil" },
  { tool: "arrow", text: "Arrow", glyph: "arrow-right-long" },
  { tool: "doubleArrow", text: "Double Arrow", glyph: "arrows-left-right" },
  { tool: "rectangle", text: "Rectangle", glyph: "square", outlined: true },
  { tool: "ellipse", text: "Ellipse", glyph: "circle", outlined: true },
  { tool: "eraser", text: "Eraser", glyph: "eraser" },
  { tool: "note", text: "Note", glyph: "note-sticky" },
];

/** The pen stands for every name that isn't known. */
function toolOf({ tool }: { tool: string }): DrawingTool {
  // "" finds the pen itself; a name such as "brush" finds nothing and gets it by the fallback.
  return drawingTools.find((one) => one.tool === tool) ?? drawingTools[0];
}
