import { deviceOwner } from "../../base/page/deviceOwner";
import { storedUser } from "./storedUser";

/** Who works for which company on this device, signed in or not. Empty while the device remembers no user. */
export function presentOwner(): string {
  const user = storedUser.get();
  return user?.userId ? [user.userId, user.tenantId, user.partnerId].join() : "";
}

/** Whom an owner's name stands for. The partner's id is empty where there is none. */
export function accountOf(owner: string): { userId: string; tenantId: string; partnerId: string } {
  const [userId, tenantId = "", partnerId = ""] = owner.split(",");
  return { userId, tenantId, partnerId };
}

/** The stored user is another one than that whose work the device shows. */
export function isNewOwner(): boolean {
  const [former, present] = [deviceOwner.current, presentOwner()];
  return former !== "" && present !== "" && former !== present;
}
