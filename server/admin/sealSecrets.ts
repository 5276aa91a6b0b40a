import { randomBytes } from "node:crypto";
import type { Vault } from "../session/Vault.ts";
import type { Workflow } from "../store/records.ts";

const stars = "*****";

/**
 * Seals a workflow's password, credentials and headers, and puts masks in their places. A mask that comes back means
 * the stored secret: each is unlike the others, so that entries can be removed and added around it. Asterisks alone
 * mean the entry that stood at that place.
 */
export function sealSecrets(vault: Vault, workflow: Workflow, stored?: Workflow): Workflow {
  const known = new Map(Object.entries(stored?.secrets ?? {}));
  const secrets: Record<string, string> = {};

  function maskFor(entry: string, before: unknown): string {
    if (!entry) return entry;
    const isMask = entry.endsWith(stars) || /^\*+$/.test(entry);
    const kept = [entry, isMask ? String(before) : ""].find((mask) => known.has(mask));
    const mask = kept ?? randomBytes(4).toString("hex") + stars;
    secrets[mask] = known.get(mask) ?? vault.seal(entry);
    return mask;
  }

  const masked = ["password", "credentials", "headers"].map((member) => {
    const [sent, before] = [workflow[member], [stored?.[member]].flat()];
    if (Array.isArray(sent)) return [member, sent.map((entry, place) => maskFor(entry, before[place]))];
    return [member, typeof sent === "string" ? maskFor(sent, before[0]) : undefined];
  });
  return { ...workflow, ...Object.fromEntries(masked), secrets };
}
