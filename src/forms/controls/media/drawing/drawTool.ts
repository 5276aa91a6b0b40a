export interface Point {
  x: number;
  y: number;
}

/** From where a stroke has come, and where it was just now. */
interface Path {
  start: Point;
  last: Point;
  now: Point;
}

const ERASER_WIDTH = 30;
const ERASER_TIP = 14;
const TURN = 2 * Math.PI;

/** Draws what the pointer adds to a stroke; for a shape, the whole shape. */
export function drawTool(context: CanvasRenderingContext2D, tool: string, { start, last, now }: Path): void {
  switch (tool) {
    case "rectangle":
      context.strokeRect(start.x, start.y, now.x - start.x, now.y - start.y);
      return;
    case "ellipse":
      drawEllipse(context, start, now);
      return;
    case "arrow":
      drawLine(context, start, now);
      drawHead(context, start, now);
      return;
    case "doubleArrow":
      drawLine(context, start, now);
      drawHead(context, start, now);
      drawHead(context, now, start);
      return;
    case "eraser":
      erase(context, () => {
        context.lineWidth = ERASER_WIDTH;
        drawLine(context, last, now);
      });
      return;
    default:
      drawLine(context, last, now);
  }
}

/** Takes away what lies under the eraser where it is put down. */
export function eraseAt(context: CanvasRenderingContext2D, { x, y }: Point): void {
  erase(context, () => {
    context.beginPath();
    context.arc(x, y, ERASER_TIP, 0, TURN);
    context.fill();
  });
}

function erase(context: CanvasRenderingContext2D, draw: () => void): void {
  context.save();
  context.globalCompositeOperation = "destination-out";
  draw();
  context.restore();
}

function drawLine(context: CanvasRenderingContext2D, from: Point, to: Point): void {
  context.beginPath();
  context.moveTo(from.x, from.y);
  context.lineTo(to.x, to.y);
  context.stroke();
}

function drawEllipse(context: CanvasRenderingContext2D, from: Point, to: Point): void {
  const middle = (from.x + to.x) / 2;
  context.beginPath();
  context.moveTo(middle, from.y);
  context.bezierCurveTo(to.x, from.y, to.x, to.y, middle, to.y);
  context.bezierCurveTo(from.x, to.y, from.x, from.y, middle, from.y);
  context.stroke();
}

/** The head at the end of an arrow. Its tip stands beyond the end, in the direction of the line. */
function drawHead(context: CanvasRenderingContext2D, from: Point, end: Point): void {
  context.save();
  context.translate(end.x, end.y);
  context.rotate(Math.atan2(end.y - from.y, end.x - from.x) + TURN / 4);
  context.beginPath();
  context.moveTo(0, -15);
  context.lineTo(10, 5);
  context.lineTo(-10, 5);
  context.closePath();
  context.fill();
  context.restore();
}
