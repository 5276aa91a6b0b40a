import { Turns } from "../../src/base/transfer/Turns.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import { Refusal } from "../base/Refusal.ts";
import { hashSecret, isPassword } from "../base/secrets.ts";
import { Limit } from "./Limit.ts";

const MOST_WRONG = 10;
const MINUTES = 15;
const MOST_QUEUES = 10_000;

interface Guess {
  userName: string;
  password: string;
  /** Of the user's password; empty where there is none, and the answer takes as long. */
  hash: string;
  address: string;
  /** Set when the user has signed in there before. */
  ownDevice: string | undefined;
}

/**
 * Returns a check of passwords that refuses to look once there were too many wrong ones. They count against the
 * password that they missed, so a new one begins afresh. Each of the user's own devices has a count of its own, so
 * guesses from elsewhere keep nobody out there.
 */
export function limitGuesses(): (guess: Guess) => Promise<boolean> {
  const wrongOnes = new Limit(MOST_WRONG, MINUTES);
  const queueOf = memoize(() => new Turns(1), MOST_QUEUES);

  return ({ userName, password, hash, address, ownDevice = "" }) => {
    const subject = hashSecret(`${ownDevice} ${hash} ${userName.trim().toLowerCase()}`);
    const check = async () => {
      const minutes = wrongOnes.minutesLeft(subject);
      if (minutes) throw new Refusal(429, `Too many wrong passwords. ${waysOn(minutes)}`);
      const isRight = await isPassword(password, hash);
      if (!isRight) wrongOnes.count(subject);
      return isRight;
    };
    // One after another: all at once, any number would pass, and a flood from one address would hold up all others.
    return queueOf(ownDevice || address).take(() => queueOf(subject).take(check));
  };
}

function waysOn(minutes: number): string {
  return `Try again in ${minutes} min, or set a new one with "Forgot Password".`;
}
