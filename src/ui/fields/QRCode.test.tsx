/*
 * Draws a QR code field in a real browser and changes its value, to check both what appears and
 * how often the encoder runs.
 */
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import * as qrCode from "../../platform/encodeQRCode";
import { create } from "../Component";
import { ComponentView } from "../components/ComponentView";
import { draw } from "../testing/draw";
import type { QRCode } from "./QRCode";
import "./views";

// The spy records the calls and still runs the real encoder, so actual images are drawn.
vi.mock("../../platform/encodeQRCode", { spy: true });

test("a code follows its text: one drawing for a burst of changes, none for an empty text or one too long", async () => {
  const field = create("vexo-qrcode", { value: "a", color: "#112233", width: 100, height: 100 }) as QRCode;
  draw(<ComponentView component={field} />);
  await expect.element(page.getByRole("img", { name: "a" })).toBeVisible();
  for (const text of ["b", "c", "Grüße"]) field.setValue(text);
  await expect.element(page.getByRole("img", { name: "Grüße" })).toBeVisible();
  // The three values are set without a pause, so b and c are replaced before their delay ends and
  // never reach the encoder.
  expect(vi.mocked(qrCode.encodeQRCode).mock.calls).toEqual([["a"], ["Grüße"]]);
  expect(document.querySelector("svg")?.getAttribute("fill")).toBe("#112233");

  field.setValue("");
  await expect.element(page.getByRole("img")).not.toBeInTheDocument();
  // Lowercase letters take a byte each, and the largest QR code holds 2953 bytes.
  field.setValue("x".repeat(5000));
  await expect.element(page.getByText("Too long for a QR code")).toBeVisible();
});
