/*
 * Checks when the switch window enables its button, which message follows a switch, and when
 * opening it ends the session. Each test stores a user, makes a controller from it and reads the
 * controller's state or the calls to the spies.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { UI } from "../../ui/UI";
import { Account, type Profile } from "./Account";
import { SwitchAccountController } from "./SwitchAccountController";
import { storedUser } from "./storedUser";

const switchTo = vi.spyOn(Account, "switch");
const setLoggedout = vi.spyOn(Account, "setLoggedout").mockReturnValue();
const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();

const tenants = [
  { tenantId: "T1", name: "One" },
  { tenantId: "T2", name: "Two" },
];
const partners = [{ tenantId: "P1", name: "Partner" }];

// Forgets the calls but keeps the mocked return values, so toHaveBeenCalledOnce counts within one
// test.
beforeEach(() => vi.clearAllMocks());

/**
 * The user must be stored first: the controller reads it while its fields are set up.
 */
function open(user: Record<string, unknown> = {}) {
  storedUser.replace({ tenantId: "T1", tenantName: "One", tenants, partners, ...user });
  return new SwitchAccountController(undefined);
}

test("the button waits for a choice that changes something", () => {
  const account = open();
  expect(account.enableSwitchButton).toBe(false);
  // P1 is the sole partner, so ticking the box chooses it too.
  account.onPartnerEnabledChange(true);
  expect(account).toMatchObject({ partnerId: "P1", enableSwitchButton: true });
  account.tenantId = "T2";
  expect(account).toMatchObject({ partnerAvailable: false, enableSwitchButton: true });

  const withPartner = open({ partnerId: "P1" });
  expect(withPartner.enableSwitchButton).toBe(false);
  // P1 stays in partnerId; leaving the present partner is the change here.
  withPartner.onPartnerEnabledChange(false);
  expect(withPartner.enableSwitchButton).toBe(true);
});

// P1 is asked for each time. Getting P2 instead counts as automatic, while an answer without a
// partner names the company.
test.each<[Partial<Profile>, string]>([
  [{ tenantName: "One", partnerId: "P1", partnerName: "P <1>" }, "You successfully switched to P &lt;1&gt;"],
  [{ tenantName: "One", partnerId: "P2", partnerName: "P2" }, "You were automatically signed into P2"],
  [{ tenantName: "One" }, "You successfully switched to One"],
])("the answer %j is told as %j", async (profile, message) => {
  switchTo.mockResolvedValueOnce(profile as Profile);
  const account = open();
  account.onPartnerEnabledChange(true);
  await account.switchAccount();
  expect(switchTo).toHaveBeenCalledWith("T1", "P1");
  expect(ghostMsg).toHaveBeenCalledWith(message, "circle-check");
  expect(account.ended.aborted).toBe(true);
});

test("a company that has let the user go ends the session; who helps others may stay", () => {
  // T9 is put before T1 and T2, which makes three.
  expect(open({ tenantId: "T9", serviceLevel: 1 }).tenants).toHaveLength(3);
  expect(setLoggedout).not.toHaveBeenCalled();
  expect(open({ tenantId: "T9" }).ended.aborted).toBe(true);
  expect(setLoggedout).toHaveBeenCalledOnce();
});
