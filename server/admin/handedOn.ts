import { Refusal } from "../http/Refusal.ts";
import type { Item } from "../store/Collection.ts";

/** What a partner has handed on to the company can't be changed by it, and no client can claim such an origin. */
export function mustBeOwn(item: Item): void {
  if (item.syncInjectOriginId) throw new Refusal(403, "What a partner has shared can't be changed here.");
}
