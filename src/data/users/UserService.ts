import { html } from "../../base/text/html";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";

/** Describes users of whom only the id is known. The descriptions are markup, ready for a notice. */
export const UserService = {
  /** The description of a user, or those of several, one in each line. */
  async getInfo(userIds: string | readonly string[]): Promise<string> {
    await Account.ensureLogin();
    const described = await Request.get<string | string[]>(
      typeof userIds === "string"
        ? `userinfo/${encodeURIComponent(userIds)}`
        : { url: "userinfo/", params: { id: userIds } },
    );
    return html`${described}`;
  },

  /** The description of the user who set a tag on a document. */
  async getInfoByFormTag(formId: string, tagId: string): Promise<string> {
    await Account.ensureLogin();
    const path = `userinfo/form/${encodeURIComponent(formId)}/tag/${encodeURIComponent(tagId)}`;
    return html`${await Request.get<string>(path)}`;
  },
};
