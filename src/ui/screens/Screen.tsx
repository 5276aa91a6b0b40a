/*
 * Loads a screen's code by its alias, makes its controller under the given parent and draws its
 * view together with its mask. The first effect owns the controller and ends it when the component
 * goes or the effect runs anew. Failures to load or create are raised there, failures to draw in
 * Guard; both then call onError.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { raise } from "../../base/events/raise";
import { Mask } from "../windows/Mask";
import { type Alias, type Inputs, loadScreen } from "./directory";
import { Guard } from "./Guard";
import { useMissingCode } from "./useMissingCode";
import type { AnyController } from "./ViewController";
import type { View } from "./view";

interface ScreenProps<A extends Alias> {
  alias: A;
  inputs: Inputs<A>;
  parent: AnyController;
  onDrawn?: (controller: AnyController) => void;
  /** The screen can't be made or drawn. It has been reported. */
  onError?: () => void;
}

/** A screen inside another one. */
export function Screen<A extends Alias>({ alias, inputs, parent, onDrawn, onError }: ScreenProps<A>) {
  const [shown, show] = useState<{ view: View<unknown, unknown>; controller: AnyController }>();
  const [isMissing, setMissing] = useMissingCode();

  // biome-ignore lint/correctness/useExhaustiveDependencies: new inputs don't make it another screen
  useEffect(() => {
    // After a failed load the effect rests here until the flag falls, which runs it again.
    if (isMissing) return;
    let controller: AnyController | undefined;
    let gone = false;
    loadScreen(alias)
      .catch((error) => {
        // A caller with onError deals with the failure itself, so nothing is asked for again.
        if (!onError && !gone) setMissing(true);
        throw error;
      })
      .then((loaded) => {
        // A controller made after the cleanup would never be ended.
        if (gone) return;
        const view = loaded as View<unknown, unknown>;
        controller = view.create(inputs, parent);
        const drawn = { view, controller };
        flushSync(() => show(drawn));
      })
      .catch((error: Error) => {
        raise({ msg: String(error), sourceClass: alias, stack: error.stack });
        onError?.();
      });
    return () => {
      gone = true;
      controller?.end();
    };
  }, [alias, parent, isMissing]);

  useEffect(() => {
    // Also runs again when onDrawn is another function, so pass a stable one.
    if (shown) onDrawn?.(shown.controller);
  }, [shown, onDrawn]);

  if (!shown) return null;
  return (
    <Guard name={alias} onError={onError}>
      <shown.view.Draw controller={shown.controller} />
      <ScreensMask controller={shown.controller} />
    </Guard>
  );
}

/**
 * Observes the mask by itself, since Screen is no observer and wouldn't follow its changes.
 */
const ScreensMask = observer(({ controller }: { controller: AnyController }) => (
  <Mask beside text={controller.mask.text} overWindows={controller.mask.overWindows} />
));
