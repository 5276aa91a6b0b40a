/*
 * Shows the invitation wizard in a window, hosted by InviteController, which also supplies the
 * wizard's inputs.
 */
import { view } from "../../ui/screens";
import { WizardWindow } from "../wizard/WizardWindow";
import { InviteController } from "./InviteController";

export default view(InviteController, (invite: InviteController) => (
  <WizardWindow title="Invite New Partner" host={invite} inputs={invite.wizard} />
));
