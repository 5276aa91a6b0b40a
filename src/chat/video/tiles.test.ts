/*
 * Checks the pure parts of the call's view without a room: the geometry of tiles, the initials of
 * a participant, and the choice of a device.
 */
import { expect, test } from "vitest";
import { CallParticipant } from "./CallParticipant";
import { DeviceChoice } from "./DeviceChoice";
import { columnsFor, coverBox, pictureSize } from "./tileGeometry";

test("tiles share the room, and pictures fit them", () => {
  const columns = (width: number) =>
    [1, 2, 3, 4, 7, 9].map((tiles) => columnsFor(tiles, { width, height: 500 }));
  // Seven tiles have a root of about 3.06, which gives 4 columns in the wide area and 3 in the
  // tall one. One tile would round up to 2, but is held at 1.
  expect([columns(800), columns(300)]).toEqual([
    [1, 2, 2, 3, 4, 4],
    [1, 1, 2, 2, 3, 3],
  ]);
  expect(pictureSize(4 / 3, { width: 400, height: 200 })).toEqual({ width: 266, height: 200 });
  // The width decides with a factor of 142 / 640, so the height becomes 106 and the 26 surplus
  // pixels are split, hence -13.
  expect(coverBox({ width: 640, height: 480 }, { width: 142, height: 80 })).toEqual([0, -13, 142, 106]);
});

test.each([
  ["Anne-Marie Smith", "A-MS"],
  ["Åse Ødegård", "ÅØ"],
  [undefined, ""],
])("the initials of %s", (name, initials) => {
  const participant = new CallParticipant({
    userIdentity: { tenantId: "t", userId: "u" },
    name,
    room: () => undefined,
  });
  expect(participant.participantInitials).toBe(initials);
});

test("a choice starts on the default device, survives a refusal, and moves on when its device is unplugged", async () => {
  const choice = new DeviceChoice("Camera", async (deviceId) => deviceId !== "busy");
  const offer = (...ids: string[]) => choice.offer(ids.map((deviceId) => ({ deviceId, label: "" })));
  await offer("first", "default", "busy");
  await choice.choose("busy");
  expect([choice.selected, choice.entries[1].t]).toEqual(["default", "Camera 1"]);
  // Now "default" is missing from the offer, so the choice has to fall on a device that is left.
  await offer("first", "busy");
  expect(choice.selected).toBe("first");
});
