import { flag, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** An export that the server prepares. What else the server says of it is kept, and goes back with each question. */
export class Download extends record(
  {
    id: text(),
    /** The glyph before the description, as a character reference such as "&#xf1c3". */
    icon: text(),
    description: text(),
    /** The file can be fetched. */
    ready: flag(),
    link: value<{ url: string; expiry: string }>(),
    /** Of what was asked for: the same isn't asked for twice. */
    requestHash: text(),
    /** The user, company and partner that it was ordered by. */
    owner: text(),
  },
  { undeclared: "keep" },
) {}
