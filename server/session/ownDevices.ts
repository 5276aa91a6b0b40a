import type { FastifyReply, FastifyRequest } from "fastify";
import { newId } from "../store/newId.ts";
import type { Vault } from "./Vault.ts";

const DEVICE_COOKIE = "vexo-device";
const DAYS_KEPT = 400;
/** A tablet in a factory goes through many hands. */
const MOST_USERS = 30;

/** A browser, and who has signed in there. */
interface Device {
  deviceId: string;
  userIds: string[];
}

/** The id of the browser that a request comes from, if the user has signed in there before. */
export function ownDevice(request: FastifyRequest, vault: Vault, userId: string): string | undefined {
  const { deviceId, userIds } = deviceOf(request, vault);
  return userIds.includes(userId) ? deviceId : undefined;
}

/** Makes the browser one of the user's own. Its cookie outlives sessions. */
export function rememberDevice(reply: FastifyReply, vault: Vault, userId: string): void {
  const { deviceId, userIds } = deviceOf(reply.request, vault);
  const device: Device = { deviceId, userIds: [...new Set([userId, ...userIds])].slice(0, MOST_USERS) };
  reply.setCookie(DEVICE_COOKIE, vault.seal(JSON.stringify(device)), {
    path: "/api/account/",
    httpOnly: true,
    sameSite: "lax",
    secure: reply.request.protocol === "https",
    maxAge: DAYS_KEPT * 24 * 3600,
  });
}

function deviceOf({ cookies }: FastifyRequest, vault: Vault): Device {
  try {
    return JSON.parse(vault.open(cookies[DEVICE_COOKIE] ?? ""));
  } catch {
    return { deviceId: newId(), userIds: [] }; // a new one, or from before the server's key was lost
  }
}
