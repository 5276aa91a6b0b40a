import { arraynotempty } from "../../base/records/checks";
import { value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { restrictor } from "../restrictor";
import { TaskBase } from "./TaskBase";

/** What the server does when something happens to a document. */
export class AbstractTrigger extends record(
  {
    /** What has to happen. */
    triggers: value<(string | number)[]>(undefined, { checks: [arraynotempty] }),
    /** To which documents. */
    restrictor: restrictor(),
  },
  {},
  TaskBase,
) {}
