/*
 * Draws the screen vexo-create-tenant in a window once the host has its inputs. The controller
 * that onDrawn hands over is kept in state: closing asks it first, and the mask goes as soon as it
 * is there.
 */
import { useState } from "react";
import { type AnyController, Screen } from "../../ui/screens";
import { Mask } from "../../ui/windows/Mask";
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
  const [wizard, setWizard] = useState<AnyController>();
  const close = async () => {
    // Before the wizard is drawn there is nothing to ask, and the host closes at once. Later, a
    // refusal by mayClose keeps the window open.
    if (!wizard || (await wizard.mayClose())) await host.close();
  };
  return (
    <Window {...titles} width={640} height={520} className="wizard-window" onClose={close}>
      {inputs && (
        <Screen
          alias="vexo-create-tenant"
          inputs={inputs}
          parent={host}
          onDrawn={setWizard}
          onError={() => host.end()}
        />
      )}
      <Mask text={inputs && !wizard ? host.loadingText : undefined} />
    </Window>
  );
}
