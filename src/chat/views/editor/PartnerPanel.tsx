/*
 * Shows the users and roles chosen from one company as two foldable lists, with a button on each
 * entry that removes it. It holds no state: the lists come from the wizard's channel, and a
 * removal goes back to the wizard, whose change of the channel redraws the panel.
 */
import { observer } from "mobx-react-lite";
import type { ChatRole, ChatUser } from "../../../base/transfer/chatProtocol";
import { IconButton } from "../../../ui/buttons/IconButton";
import { Glyph } from "../../../ui/Glyph";
import type { Partner } from "../../records/people";
import { Participant } from "../markup/Avatar";
import type { CreateChannelController } from "./CreateChannelController";

/** Who was chosen from one company. */
export const PartnerPanel = observer(
  ({ partner, wizard }: { partner: Partner; wizard: CreateChannelController }) => {
    // Goes by the tenant stored with the entry, so a person who works for two companies appears
    // only under the one chosen.
    const isOwn = ({ tenantId }: { tenantId: string }) => tenantId === partner.tenantId;
    // Read and filtered here, inside the observer: `Chosen` is a plain component and wouldn't
    // notice a change of the lists by itself.
    const { users, roles } = wizard.channel;
    return (
      <section className="vexo-chat-partner">
        <h3>{partner.tenantName}</h3>
        <Chosen title="Users" participants={users.filter(isOwn)} wizard={wizard} />
        <Chosen title="User Roles" participants={roles.filter(isOwn)} wizard={wizard} />
      </section>
    );
  },
);

interface ChosenProps {
  title: string;
  /**
   * These must be the channel's own objects, not copies, because `remove` finds a role by
   * identity.
   */
  participants: readonly (ChatUser | ChatRole)[];
  wizard: CreateChannelController;
}

function Chosen({ title, participants, wizard }: ChosenProps) {
  if (!participants.length) return null;
  return (
    <details open>
      <summary>
        <Glyph code="chevron-right" /> {title} ({participants.length})
      </summary>
      <ul>
        {participants.map((participant) => (
          <li key={"userId" in participant ? participant.userId : participant.roleId}>
            <Participant {...participant} text={wizard.nameOf(participant)} />
            <IconButton
              glyph="trash"
              label={`Remove ${wizard.nameOf(participant)}`}
              onClick={() => wizard.remove(participant)}
            />
          </li>
        ))}
      </ul>
    </details>
  );
}
