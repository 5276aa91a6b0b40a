import type { DataEntry } from "../../base/entries/DataEntry";
import { type PackedRowNames, type RowNames, unpackRowNames } from "../../base/entries/rowNames";
import { array } from "../../base/records/array";
import { flag, list, map, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { AccessRestriction } from "../../base/templates/AccessRestriction";
import type { FileRef } from "../files/FileRef";
import type { AttachmentEntry } from "./AttachmentEntry";
import { type TagInfo, tagPills } from "./tagPills";

/** A partner company that a document is shared with, or the one that has shared it. */
export interface SharePartner {
  tenantId: string | number;
  isOwner?: boolean;
  [member: string]: unknown;
}

/** A place where the document was while it was filled in. */
export interface LocationMarker {
  location: { coordinates: number[] };
  timestamp: string;
  /** The data key of the field that the position was taken for; `type` is then 1. */
  key?: string;
  type?: number;
}

/** How a document is kept in step with a partner company. */
export interface FormSync {
  clientId: string;
  name: string;
  locked: boolean;
  canSendToPartner?: boolean;
}

/** A document: one filled-in instance of a template. What the device's copy and the server's list have in common. */
export class AbstractForm extends record(
  {
    /** The server's id, or one made here for a document that the server doesn't have. */
    formId: text(),
    partners: list<SharePartner>(),
    divs: list<string>(),
    lastChange: text(),
    creatorUUID: text(),
    templateId: text(),
    /** The `lastChange` that the template had when the document was begun. Earlier ones lack it. */
    begunWith: text(),
    /** The fields, or values in their rows, that are results of formulas which came later (`formulaTimes.ts`). */
    calculated: list<string>(),
    /** What the items were called that its template proposed, by the item ids of their fields. The server notes them. */
    proposedNames: map<string>(),
    /** The documents that this one was created from. */
    parentIds: list<string>(),
    relationshipId: text(),
    replaceFormIds: list<string>(),
    sortDate: text(),
    /** Whether the user may take the document for editing. */
    editable: flag(),
    /** Sent without asking first. */
    editableAgain: flag(),
    title: text(),
    tags: list<string>(),
    formGroupIds: list<string>(),
    /** By tag id. */
    tagInfo: map<TagInfo>(),
    /** Without one, the template's counts. */
    accessRestriction: value<AccessRestriction>(),
    files: list<FileRef>(),
    data: list<DataEntry>(),
    // Packed only on the way: a tab of an earlier version may read what is stored here.
    rowNames: value<RowNames>(() => ({}), { read: (raw) => unpackRowNames(raw as PackedRowNames) }),
    hasTaskEvents: flag(),
    attachments: list<AttachmentEntry>(),
    locationMarkers: list<LocationMarker>(),
    chatChannels: array<string>(() => []),
    /** The document's places, as pairs of longitude and latitude. */
    location: value<{ coordinates: number[][] }>(),
    sync: value<FormSync | null>(),
    taskEventId: text(),
    /** Just made on the server from another document: the list of documents doesn't have it yet. */
    shouldRefreshRemoteForms: flag(undefined, { readOnly: true }),
  },
  { id: "formId" },
) {
  getPartnerTenant(tenantId: string | number): SharePartner | undefined {
    return this.partners.find((partner) => String(partner.tenantId) === String(tenantId));
  }

  /** The other companies that have the document, as far as the user's own may know. */
  get partnerNames(): string[] {
    const names = this.partners.length ? this.partners.map(({ name }) => name) : [this.sync?.name];
    return names.flatMap((name) => (name ? String(name) : []));
  }

  /** The markup of the document's tags. */
  getTagDisplayHtmlString(withIcons = false): string {
    return tagPills(this.tagInfo, withIcons);
  }
}
