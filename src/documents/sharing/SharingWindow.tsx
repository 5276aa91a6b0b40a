/*
 * Shows the partners of one document and collects changes to them until the user confirms. The
 * combo writes its choice to the controller, "Add" moves that partner into the list marked as new,
 * and the buttons of an entry toggle its lock or its removal. None of these sends anything:
 * "Confirm" passes the marked entries on. The invitation is a separate way that skips the list.
 */
import { observer } from "mobx-react-lite";
import { AWAITED } from "../../data/partners/partnerLabel";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { classNames } from "../../ui/classNames";
import { Field } from "../../ui/fields/Field";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import type { ListedPartner } from "./ListedPartner";
import { SharingController } from "./SharingController";
import "./sharing.css";

/**
 * The two handlers passed by name are arrow function fields and keep their `this`, while ordinary
 * methods such as `addSelectedPartner` need the wrapping function. With a single partner,
 * "Confirm" is enabled even without a change, so that the document can be handed over again, but
 * not while that partner has no tenant id. The picker disappears once the single partner is listed
 * and comes back when it is removed.
 */
export default view(SharingController, (sharing) => (
  <Window
    title="Share To Partners"
    subtitle={sharing.inputs.form.title}
    className={classNames("sharing", sharing.isMultiPartner && "sharing-several")}
    width={640}
    onClose={() => sharing.close()}
    buttons={
      <>
        {sharing.canInvitePartner && (
          <Button glyph="user-plus" disabled={sharing.isBusy} onClick={sharing.invitePartner}>
            Invite New Partner
          </Button>
        )}
        <span className="space" />
        <Button
          look="primary"
          disabled={sharing.isBusy || !sharing.hasUserChanges}
          onClick={sharing.confirmChanges}
        >
          Confirm
        </Button>
      </>
    }
  >
    {sharing.listed.length ? <Partners sharing={sharing} /> : <Welcome />}
    {sharing.canAdd && (
      <div className="sharing-picker">
        <Field
          type="combo"
          ariaLabel="Partner"
          emptyText="Select partner"
          width="100%"
          forceSelection
          openOnFocus
          noItemsText={sharing.whyNoPartner}
          items={sharing.offered}
          valueField="tenantId"
          displayField="name"
          bind={[sharing, "selectedPartner"]}
        />
        <Button glyph="plus" disabled={!sharing.selectedPartner} onClick={() => sharing.addSelectedPartner()}>
          Add
        </Button>
      </div>
    )}
  </Window>
));

/**
 * Stands in for the list while it is empty. The image is mere decoration, hence the empty `alt`.
 */
function Welcome() {
  return (
    <div className="sharing-welcome">
      <img src="resources/images/illustrations/sharing.svg" alt="" width={220} height={110} />
      <h3>Start sharing your forms!</h3>
      <p>
        Collaborate seamlessly by sharing documents with your partners. Simply select from the list below.
      </p>
    </div>
  );
}

/**
 * An observer of its own, so that adding or removing a partner redraws the list. The key may fall
 * back to an empty text because a partner without a tenant id comes from a single link, where the
 * list has one entry at most.
 */
const Partners = observer(({ sharing }: { sharing: SharingController }) => (
  <>
    <h3 className="sharing-heading">Partners</h3>
    <ul aria-label="Partners">
      {sharing.listed.map((partner) => (
        <Partner key={partner.tenantId ?? ""} partner={partner} sharing={sharing} />
      ))}
    </ul>
  </>
));

/**
 * Observes its own partner, so a toggled lock redraws this entry alone. Toggling twice clears the
 * note again, as the change mark flips along with the lock. An entry marked for removal is struck
 * through and loses its lock button, and its other button then takes the mark back. Without a
 * tenant id that button is disabled, so an invited partner who hasn't answered can't be removed
 * here.
 */
const Partner = observer(({ partner, sharing }: { partner: ListedPartner; sharing: SharingController }) => {
  const { name, change, locked, isDeleted, tenantId } = partner;
  return (
    <li>
      <span>
        {isDeleted ? <s>{name}</s> : name} {change && <i className="sharing-note">({change})</i>}{" "}
        {sharing.isAwaited(tenantId) && <i className="sharing-note">{AWAITED}</i>}
        {sharing.isHere && !isDeleted && (
          <i className="sharing-note">(has sent it to you: "Confirm" sends it back)</i>
        )}
      </span>
      {sharing.isMultiPartner && !isDeleted && (
        <IconButton
          glyph={locked ? "lock" : "lock-open"}
          label={`Partner editing is ${locked ? "locked" : "unlocked"}.`}
          onClick={() => partner.toggleLock()}
        />
      )}
      <IconButton
        glyph={isDeleted ? "rotate-left" : "link-slash"}
        label={isDeleted ? "Revert and keep this partner" : "Remove this partner"}
        disabled={!tenantId}
        onClick={() => sharing.toggleRemoval(partner)}
      />
    </li>
  );
});
