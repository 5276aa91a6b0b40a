import { clock } from "../dates/clock";
import { formatDate } from "../dates/formatDate";

/** Without letters and digits that are easily taken for one another. */
const SHORT_ID_ALPHABET = "ACDEFGHJKMNPRTUVWXY345679";
const SHORT_ID_LENGTH = 12;
const SERVER_ID = /^[0-9a-f]{24}$/i;

let lastTime = 0;

/** A unique id for what is made on this device. No two of a session share the part made of the time. */
export function autoId(underscore = false): string {
  lastTime = Math.max(clock.now(), lastTime + 1);
  const id = `${lastTime.toString(36)}-${randomGroup()}${randomGroup()}${randomGroup()}`;
  return underscore ? `_${id}` : id;
}

/** A short id that people can read out: the minute and three random characters. */
export function simpleId(): string {
  const minutes = Math.floor(clock.now() / 60_000);
  return (minutes.toString(36) + randomGroup()).toUpperCase();
}

/** Seven random characters, of which the first is a letter: enough for the parts of one thing. */
export function shortId(): string {
  return (10 + randomBelow(26)).toString(36) + randomGroup() + randomGroup();
}

/** Twelve random characters that can't be misread. */
export function nanoId(): string {
  const characters = Array.from(
    { length: SHORT_ID_LENGTH },
    () => SHORT_ID_ALPHABET[randomBelow(SHORT_ID_ALPHABET.length)],
  );
  return characters.join("");
}

/** A 32-bit hash of the text, in hexadecimal. Not for secrets. */
export function hash(text: string): string {
  let value = 0;
  for (let position = 0; position < text.length; position++)
    value = (Math.imul(value, 31) + text.charCodeAt(position)) | 0;
  return value.toString(16);
}

/** Whether the value is an id that the server has given. */
export function isMongoObjectId(value: unknown): value is string {
  return typeof value === "string" && SERVER_ID.test(value);
}

/** When the server gave this id, as a date or as text in the given format; null for other ids. */
export function idToDate(id: unknown): Date | null;
export function idToDate(id: unknown, format: string): string | null;
export function idToDate(id: unknown, format?: string): Date | string | null {
  if (!isMongoObjectId(id)) return null;
  const date = new Date(Number.parseInt(id.slice(0, 8), 16) * 1000);
  return format ? formatDate(date, format) : date;
}

/** Three random characters of base 36. */
function randomGroup(): string {
  return (0x10000 + randomBelow(0x10000)).toString(36).slice(1);
}

function randomBelow(limit: number): number {
  return Math.floor(Math.random() * limit);
}
