import { type AnyController, Screen } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import type { WizardInputs } from "./CreateController";
import "./wizard.css";

interface WizardWindowProps {
  title: string;
  subtitle?: string;
  host: AnyController;
  /** Missing as long as the host loads them. */
  inputs: WizardInputs | undefined;
}

/** A window that holds the wizard and nothing else. */
export function WizardWindow({ host, inputs, ...titles }: WizardWindowProps) {
  return (
    <Window {...titles} width={640} height={520} className="wizard-window" onClose={() => host.close()}>
      {inputs && (
        <Screen alias="vexo-create-tenant" inputs={inputs} parent={host} onError={() => host.end()} />
      )}
    </Window>
  );
}
