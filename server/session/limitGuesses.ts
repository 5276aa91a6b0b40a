import fastifyRateLimit from "@fastify/rate-limit";
import type { FastifyRequest } from "fastify";
import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";

const MINUTE = 60_000;
const TIME_WINDOW = 15 * MINUTE;
const MOST_FOR_ACCOUNT = 10;
/** A whole factory may share one address. */
const MOST_FOR_ADDRESS = 100;

/** Returns a check of passwords that refuses to look once there were too many wrong ones for an account or an address. */
export async function limitGuesses(app: Api) {
  await app.register(fastifyRateLimit, { global: false });
  const accounts = new WeakMap<FastifyRequest, string>();
  const limits = [
    app.createRateLimit({ timeWindow: TIME_WINDOW, max: MOST_FOR_ADDRESS }),
    app.createRateLimit({
      timeWindow: TIME_WINDOW,
      max: MOST_FOR_ACCOUNT,
      keyGenerator: (request) => accounts.get(request) ?? "",
    }),
  ];

  // Counted first and given back when right: guesses that come all at once would otherwise all pass.
  return async (
    request: FastifyRequest,
    userName: string,
    isRight: () => Promise<boolean>,
  ): Promise<boolean> => {
    accounts.set(request, userName.trim().toLowerCase());
    for (const limit of limits) {
      const state = await limit(request);
      if (!state.isAllowed && state.isExceeded)
        throw new Refusal(
          429,
          `Too many wrong passwords. Try again in ${Math.ceil(state.ttl / MINUTE)} min.`,
        );
    }
    if (!(await isRight())) return false;
    for (const limit of limits) await limit(request, { refund: true });
    return true;
  };
}
