import type { Icon } from "../../../../ui/icons";
/** What the user can draw with, as templates name it. */
export interface DrawingTool {
  readonly tool: string;
  readonly text: string;
  readonly glyph: Icon;
  readonly outlined?: boolean;
}

export const drawingTools: readonly DrawingTool[] = [
  { tool: "", text: "Pen", glyph: "pencil" },
  { tool: "arrow", text: "Arrow", glyph: "arrow-right-long" },
  { tool: "doubleArrow", text: "Double Arrow", glyph: "arrows-left-right" },
  { tool: "rectangle", text: "Rectangle", glyph: "square", outlined: true },
  { tool: "ellipse", text: "Ellipse", glyph: "circle", outlined: true },
  { tool: "eraser", text: "Eraser", glyph: "eraser" },
  { tool: "note", text: "Note", glyph: "note-sticky" },
];

/** The pen stands for every name that isn't known. */
export function toolOf({ tool }: { tool: string }): DrawingTool {
  return drawingTools.find((one) => one.tool === tool) ?? drawingTools[0];
}
