/*
 * Checks where PictureZoom puts a picture on a stage of 400 by 400 pixels while it is fitted,
 * pinched, dragged and settled.
 */
import { expect, test } from "vitest";
import { PictureZoom } from "./PictureZoom";

function zoomOf(size: { width: number; height: number }, most = 4): PictureZoom {
  const zoom = new PictureZoom(
    () => size,
    () => most,
  );
  zoom.stage = { width: 400, height: 400 };
  return zoom;
}

test("a picture is reduced to fit, never enlarged, and stands in the middle", () => {
  // Half size fits 800 to 400, and the 200 pixels left over in height are split into 100 above and
  // below.
  expect(zoomOf({ width: 800, height: 400 }).place).toEqual({ left: 0, top: 100, width: 400, height: 200 });
  expect(zoomOf({ width: 100, height: 50 }).place).toEqual({ left: 150, top: 175, width: 100, height: 50 });
});

test("two fingers enlarge around the point between them, up to the limit, and move it on from there", () => {
  const zoom = zoomOf({ width: 800, height: 400 });
  zoom.pinch({ scale: 1, x: 100, y: 200 });
  zoom.pinch({ scale: 2, x: 100, y: 200 });
  // The point at x 100 lay a quarter into the picture. A quarter of 800 is 200, so left becomes
  // 100 - 200 = -100.
  expect(zoom.place).toEqual({ left: -100, top: 0, width: 800, height: 400 });
  zoom.pinch({ scale: 9, x: 100, y: 200 });
  expect(zoom.scale).toBe(4);
  const { left } = zoom.place;
  zoom.pinch({ scale: 9, x: 80, y: 200 });
  expect([zoom.scale, zoom.place.left]).toEqual([4, left - 20]);
  zoom.pinch({ scale: 0.1, x: 80, y: 200 });
  expect(zoom.place.width).toBe(400);
});

test("it neither leaves its stage nor uncovers it, and slides back to the middle where there is room", () => {
  const zoom = zoomOf({ width: 800, height: 400 });
  zoom.drag(50, 300);
  // The width has no room to move, and the top stops at 400 - 200 = 200.
  expect(zoom.place).toMatchObject({ left: 0, top: 200 });
  zoom.settle();
  expect(zoom.place).toMatchObject({ left: 0, top: 100 });
  zoom.pinch({ scale: 1, x: 200, y: 200 });
  zoom.pinch({ scale: 4, x: 200, y: 200 });
  zoom.drag(-5000, 10);
  zoom.settle();
  // At 1600 by 800, left ends at 400 - 1600 = -1200, while the top moves freely from -200 to -190.
  expect(zoom.place).toMatchObject({ left: -1200, top: -190 });
  zoom.stage = { width: 200, height: 400 }; // the phone was turned
  expect(zoom.scale).toBe(1);
});
