import { flag, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** An export that the server prepares. What else the server says of it is kept, and goes back with each question. */
export class Download extends record(
  {
    id: text(),
    /** Markup that stands before the description. */
    icon: text(),
    description: text(),
    /** It can be fetched. */
    ready: flag(),
    link: value<{ url: string; expiry: string }>(),
    /** Of what was asked for: the same isn't asked for twice. */
    requestHash: text(),
  },
  { undeclared: "keep" },
) {}
