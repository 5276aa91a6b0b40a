import type { FastifyRequest } from "fastify";
import { compareDataKeys } from "../../src/base/entries/dataKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { locationOf } from "../contents/locationOf.ts";
import { signedAddress } from "../files/signedAddresses.ts";
import type { Form } from "../records/Form.ts";
import type { FileRef, FormContent } from "../records/FormContent.ts";
import type { Item } from "../records/Item.ts";
import type { Tag, User } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { knownGroups } from "../session/groupsOf.ts";
import { worksFor } from "../session/profileOf.ts";
import { copyWith } from "../store/LongMembers.ts";
import type { Store } from "../store/openStore.ts";
import { restrictionFor } from "../store/restrictionFor.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { hasTasks, taskOf } from "../tasks/taskLinks.ts";
import { attachmentsOf } from "./attachmentsOf.ts";
import { ChatAccess } from "./ChatAccess.ts";
import { contentFrom, type SentForm } from "./contentFrom.ts";
import { FormAccess, isOver } from "./FormAccess.ts";

/** Documents as the sender of a request sees them. */
export class FormViews {
  readonly access: FormAccess;

  constructor(
    readonly store: Store,
    request: FastifyRequest,
  ) {
    this.access = new FormAccess(store, request.caller);
  }

  /** For lists: without values, files and the places that were noted for them. */
  listed(form: Form): Item {
    const content = this.access.forDevice(form, copyWith(form.content, { data: [] }));
    const { data, files, rowNames, locationMarkers, proposedNames, calculated, ...summary } = this.#describe(
      form,
      content,
    );
    return summary;
  }

  whole(form: Form, version?: FormContent) {
    const content = this.access.forDevice(form, version);
    const files = content.files.map((file) => ({ ...file, url: this.#addressOf(file) }));
    return { ...this.#describe(form, content), files };
  }

  /** The answer to who has sent a document: what they may no longer see of it, or never could, isn't in it. */
  taken(form: Form, sent: SentForm): Item {
    if (this.access.may("view", form)) return this.whole(form);
    const content = { ...contentFrom(sent), lastChange: form.content.lastChange };
    return this.whole({ ...form, attachments: [], lockedBy: undefined }, content);
  }

  #describe(form: Form, content: FormContent) {
    const { access } = this;
    const restriction = access.restrictionOf(form);
    const template = this.store.templates.get(content.templateId);
    const tags = tagsOn(this.store, form, access.caller.tenantId, content.tags);
    return {
      ...content,
      formId: form.formId,
      tags: tags.map(({ tagId }) => tagId),
      templateName: template?.name,
      templateChange: template?.lastChange,
      thumbnail: template && this.#thumbnailOf(restriction.readable({ ...content, data: [] }), template),
      location: locationOf(content, restriction),
      tagInfo: tagInfoOf(tags),
      accessRestriction: template && restrictionFor(template, access.caller, content.tags),
      lockedBy: form.lockedBy,
      editable: access.isEditable(form),
      permissible: access.may("permit", form),
      deletable: access.may("delete", form),
      permitted: this.#permittedColleagues(form),
      watching: form.watchers.includes(access.caller.userId),
      formGroupIds: knownGroups(this.store, access.caller, form.groupIds),
      chatChannels: new ChatAccess(this.store, access.caller)
        .channelsAbout(form.formId)
        .map(({ channelId }) => channelId),
      attachments: attachmentsOf(form, access),
      taskEventId: this.#ownTaskId(content),
      hasTaskEvents: hasTasks(this.store, access.caller.tenantId, form.formId),
      hasTree: this.#hasRelatives(form),
      partners: this.#partnersOf(form),
      sync: this.#linkOf(form),
    };
  }

  #permittedColleagues({ grants }: Form): string[] {
    const valid = grants.filter((grant) => !isOver(grant) && grant.endCount !== 0);
    const isColleague = (user?: User) => user && worksFor(user, this.access.caller.tenantId);
    return valid.map(({ userId }) => userId).filter((userId) => isColleague(this.store.users.get(userId)));
  }

  /** A partner can neither open nor list the other side's tasks. */
  #ownTaskId(content: FormContent): string | undefined {
    const task = taskOf(this.store, content);
    return task?.tenantId === this.access.caller.tenantId ? task.id : undefined;
  }

  #addressOf({ fileId }: FileRef): string | undefined {
    return fileId && signedAddress({ fileId });
  }

  /** Of a repeated field, the picture in the first row; what is drawn on a photo shows nothing without it. */
  #thumbnailOf(content: FormContent, { thumbnailKey }: Template): string | undefined {
    const ranks = ["thumbSrc", "src", "canvasSrc"];
    const rankOf = ({ property = "src" }: FileRef) => ranks.indexOf(property);
    const [first] = content.files
      .filter((file) => removeKeyIndices(file.key) === thumbnailKey)
      .sort((one, other) => compareDataKeys(one.key, other.key) || rankOf(one) - rankOf(other));
    return first && this.#addressOf(first);
  }

  /** Whether the caller's company has a document that this one was made of, or that was made of this one. */
  #hasRelatives({ formId, content }: Form): boolean {
    const { access } = this;
    const { forms } = this.store;
    const isHere = (id: string) => forms.includes(id) && access.withoutWithheld([id]).length > 0;
    return forms.hasChildren(formId, access.caller.tenantId) || content.parentIds.some(isHere);
  }

  /** The owner sees all partners, a partner only from whom the document comes. */
  #partnersOf({ tenantId, shares }: Form): Item[] {
    const own = this.access.caller.tenantId;
    const nameOf = (id: string) => this.store.tenants.get(id)?.name;
    if (tenantId === own) return shares.map((share) => ({ ...share, name: nameOf(share.tenantId) }));
    return shares
      .filter((share) => share.tenantId === own)
      .map(({ locked }) => ({ tenantId, locked, name: nameOf(tenantId), isOwner: true }));
  }

  /** Each side sees the other one as its partner. */
  #linkOf({ tenantId, link }: Form): Item | null {
    const own = this.access.caller.tenantId;
    if (!link || (own !== tenantId && own !== link.partnerId)) return null;
    const clientId = own === tenantId ? link.partnerId : tenantId;
    const locked = link.holderId !== own;
    const canSendToPartner = own === tenantId || !locked;
    return { clientId, name: this.store.tenants.get(clientId)?.name, locked, canSendToPartner };
  }
}

/** What pages show of a document's tags, by their ids. */
export function tagInfoOf(tags: readonly Tag[]): Item {
  return Object.fromEntries(
    tags.map(({ tagId, tenantId, name, group, clearOnEdit, bgColor, icon }) => [
      tagId,
      { tagId, tenantId, name, group, clearOnEdit, bgColor, icon },
    ]),
  );
}
