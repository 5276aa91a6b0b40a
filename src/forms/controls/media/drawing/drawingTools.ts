/** What the user can draw with, as templates name it. */
export interface DrawingTool {
  readonly tool: string;
  readonly text: string;
  readonly glyph: number;
  readonly outlined?: boolean;
}

export const drawingTools: readonly DrawingTool[] = [
  { tool: "", text: "Pen", glyph: 0xf303 },
  { tool: "arrow", text: "Arrow", glyph: 0xf178 },
  { tool: "doubleArrow", text: "Double Arrow", glyph: 0xf07e },
  { tool: "rectangle", text: "Rectangle", glyph: 0xf0c8, outlined: true },
  { tool: "ellipse", text: "Ellipse", glyph: 0xf111, outlined: true },
  { tool: "eraser", text: "Eraser", glyph: 0xf12d },
  { tool: "note", text: "Note", glyph: 0xf249 },
];

/** The pen stands for every name that isn't known. */
export function toolOf({ tool }: { tool: string }): DrawingTool {
  return drawingTools.find((one) => one.tool === tool) ?? drawingTools[0];
}
