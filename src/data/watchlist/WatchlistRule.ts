/*
 * Declares a watch rule whose filter is translated by the key map of the rule's own template. The
 * map is looked up in Templates by templateId, so it is undefined as long as that template is not
 * there.
 */
import { present } from "../../base/records/checks";
import { text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { restrictor } from "../restrictor";
import { Templates } from "../templates/Templates";

/** Which documents of a template the user watches. */
export class WatchlistRule extends record(
  {
    watchlistRuleId: text(undefined, { readOnly: true }),
    templateId: text(undefined, { checks: [present()] }),
    restrictor: restrictor(({ templateId }) => Templates.findBy("templateId", templateId)?.keyMap),
  },
  { id: "watchlistRuleId" },
) {
  static storage(): RestStorage<WatchlistRule> {
    return apiStorage("watchlist/rules");
  }
}
