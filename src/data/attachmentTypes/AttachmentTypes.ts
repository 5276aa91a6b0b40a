import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { AttachmentType } from "./AttachmentType";

/** The kinds of attachments of the company, or of the partner whose `tenantId` a load names. */
export const AttachmentTypes = new Collection(AttachmentType, {
  id: "AttachmentTypes",
  storage: apiStorage("attachmenttypes/"),
});
