import { derived, flag, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { AbstractForm, type FormSync } from "../documents/AbstractForm";

const sharingState = {
  notPermissible: "notPermissible",
  locked: "locked",
  pending: "pending",
  cannotShare: "cannotShare",
  shared: "shared",
  notShared: "notShared",
} as const;

type SharingState = keyof typeof sharingState;

interface Shareable {
  permissible?: boolean;
  lockedBy?: string;
  sync?: Partial<FormSync> | null;
}

/** A document that is to be shared with a partner, or no longer. */
export class FormSharingPartner extends record(
  {
    lockedBy: text(),
    permissible: flag(),
    /** The partner that was chosen for it. */
    targetTenantId: text(),
    shareState: derived(shareStateOf),
    /** The document can be shared, or taken back. */
    isValidState: derived((form: Shareable) => ["shared", "notShared"].includes(shareStateOf(form))),
  },
  {},
  AbstractForm,
) {
  static readonly sharingState = sharingState;
}

function shareStateOf({ permissible, lockedBy, sync }: Shareable): SharingState {
  if (!permissible) return "notPermissible";
  if (lockedBy) return "locked";
  if (!sync) return "notShared";
  if (!sync.clientId) return "pending";
  return sync.canSendToPartner ? "shared" : "cannotShare";
}
