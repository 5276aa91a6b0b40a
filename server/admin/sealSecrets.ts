import { randomBytes } from "node:crypto";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isObject } from "../../src/base/values/isObject.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Workflow } from "../records/records.ts";
import type { Vault } from "../session/Vault.ts";

type Sent = Readonly<Record<string, unknown>>;

const STARS = "*****";
/** Ten times as many as a web hook needs. To seal thousands takes a while. */
const MOST_SECRETS = 50;

/** Seals a workflow's password, credentials and headers, and puts masks in their places. */
export function sealSecrets(vault: Vault, workflow: Workflow, stored?: Workflow): Workflow {
  const masks = new SecretMasks(vault, stored?.secrets);
  const masked = ["password", "credentials", "headers"].map((member) => {
    const [sent, before] = [workflow[member], [stored?.[member]].flat()];
    if (Array.isArray(sent)) return [member, sent.map((entry, place) => masks.maskFor(entry, before[place]))];
    return [member, typeof sent === "string" ? masks.maskFor(sent, before[0]) : undefined];
  });
  return { ...workflow, ...Object.fromEntries(masked), secrets: masks.secrets };
}

/**
 * When the answer with their masks was lost, secrets come once more as they were typed. They get the masks that they have
 * already, or they would be added again.
 */
export function withKnownMasks(vault: Vault, sent: Sent, stored: Workflow): Sent {
  const known = (values: Sent) =>
    Object.fromEntries(
      ["credentials", "headers"].flatMap((member) => {
        const [entries, masks] = [values[member], stored[member]];
        const areLists = Array.isArray(entries) && Array.isArray(masks);
        return areLists ? [[member, maskKnown(vault, entries, masks, stored.secrets)]] : [];
      }),
    );
  const { changedFrom } = sent;
  const before = isObject(changedFrom) && { changedFrom: { ...changedFrom, ...known(changedFrom) } };
  return { ...sent, ...known(sent), ...before };
}

function maskKnown(vault: Vault, entries: string[], masks: string[], secrets: Sent = {}): string[] {
  const named = new Set(entries);
  const others = groupBy(
    masks.filter((mask) => secrets[mask] && !named.has(mask)),
    (mask) => vault.open(String(secrets[mask])),
  );
  return entries.map((entry) => others.get(entry)?.shift() ?? entry);
}

/**
 * A mask that comes back means the stored secret: each is unlike the others, so that entries can be removed and added
 * around it. Asterisks alone mean the entry that stood at that place before.
 */
export class SecretMasks {
  /** What has been masked, sealed, by its mask. */
  readonly secrets: Record<string, string> = {};
  readonly #known: Map<string, string>;
  #count = 0;

  constructor(
    readonly vault: Vault,
    stored: Record<string, string> = {},
  ) {
    this.#known = new Map(Object.entries(stored));
  }

  maskFor(entry: string, before?: unknown): string {
    if (!entry) return entry;
    this.#count += 1;
    if (this.#count > MOST_SECRETS)
      throw new Refusal(400, `No more than ${MOST_SECRETS} passwords and headers can be kept here.`);
    const isMask = entry.endsWith(STARS) || /^\*+$/.test(entry);
    const kept = [entry, isMask ? String(before) : ""].find((mask) => this.#known.has(mask));
    if (kept !== entry && this.#isChangedMask(entry))
      throw new Refusal(400, "A stored password can only be replaced as a whole.");
    const mask = kept ?? randomBytes(4).toString("hex") + STARS;
    this.secrets[mask] = this.#known.get(mask) ?? this.vault.seal(entry);
    return mask;
  }

  /** A sign was added to a mask, or deleted: what is meant can't be told, and the mask must not become the secret. */
  #isChangedMask(entry: string): boolean {
    return [...this.#known.keys()].some((mask) => entry.includes(mask.slice(0, -STARS.length)));
  }
}
