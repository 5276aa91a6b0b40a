import { Refusal } from "../base/Refusal.ts";

/** How texts of other code pages look when they are read as Western ones. */
const notWestern = [
  /[\x81\x8d\x8f\x90\x9d]/, // stands for nothing
  /[À-ÿ][¡-ÿ]{3}|[¡-ÿ]{3}[À-ÿ]/, // a word of another script
  /\p{L}[£¥¯¹¼¾]\p{L}|\p{L}³\p{L}{2}|\p{L}{3}³|(?<![\p{L}\d])[£¥¯]\p{Ll}{3}/u, // Polish
];
/** Turkish has letters of its own in their place, but none of the accented ones that Icelandic is full of. */
const icelandic = /[ÐÝÞðýþ]/;
const accented = /[áéíóúæ]/i;
/** A word with a letter that the code pages of Central Europe or of a Mac have elsewhere. */
const doubtfulWord =
  /\p{L}{0,20}[ÀÃÅÆÈÊÌÏÐÑÒÕØÙÛÝÞàãåæèêìïðñòõøùûýþÿŒœŠšŸŽž]\p{L}{0,20}|\p{L}{1,20}¿\p{L}{1,20}/gu;

/**
 * Spreadsheet programs write UTF-8 only when they are asked to, else the code page of their country. No file names it:
 * it is taken for the Western one.
 */
export function decode(bytes: Buffer): { text: string; doubtful?: string[] } {
  try {
    return { text: new TextDecoder("utf-8", { fatal: true }).decode(bytes) };
  } catch {
    if (bytes[0] === 0xff) return { text: new TextDecoder("utf-16le").decode(bytes) };
  }
  // Without "stream", some versions of Node take € and “ for control characters.
  const text = new TextDecoder("windows-1252").decode(bytes, { stream: true });
  if (notWestern.some((pattern) => pattern.test(text)) || (icelandic.test(text) && !accented.test(text)))
    throw new Refusal(
      400,
      'It can\'t be told which letters this file holds. Save it as "CSV UTF-8" or .xlsx.',
    );
  return { text, doubtful: [...new Set(text.match(doubtfulWord))].slice(0, 3) };
}
