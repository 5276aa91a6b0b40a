import { Refusal } from "../base/Refusal.ts";
import type { Store } from "../store/openStore.ts";
import type { Caller } from "./Caller.ts";
import { Limit } from "./Limit.ts";

/** In an hour, for each user: more than anybody adds by hand. */
const MOST_INVITED = 200;

/** Returns what counts the people and companies that a caller invites, and ends the request when there were too many. */
export function limitInvitations({ afterRollback }: Pick<Store, "afterRollback">) {
  const invited = new Limit(MOST_INVITED, 60);
  return ({ userId }: Caller, count: number): void => {
    const minutes = invited.minutesLeft(userId);
    if (minutes) throw new Refusal(429, `You have invited many people lately. Go on in ${minutes} min.`);
    invited.count(userId, count);
    afterRollback(() => invited.count(userId, -count)); // nobody has got a mail
  };
}
