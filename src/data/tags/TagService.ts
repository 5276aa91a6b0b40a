import { loaded } from "../../base/records/records";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { Tag } from "./Tag";

/** What users may do with tags. */
export const TagService = {
  /** The tags that the user may set on documents of a template, and those of the present ones that they may take off. */
  async getAuthorizedTags(template: string, present: Iterable<string> = []): Promise<Tag[]> {
    await Account.ensureLogin();
    const tags = await Request.get<Record<string, unknown>[]>({
      url: "tag/authorized/",
      params: { template, present: [...present].join() },
    });
    return tags.map((tag) => loaded(Tag, tag));
  },
};
