/*
 * Draws the window in which a user settles fields that hold several contents: a grid with one row
 * for each conflict and one column for each place an option can have. Clicks go to the controller,
 * which keeps the choices in an observable map, and the rows and the count on the button are drawn
 * again from it. No choice is held here, so drawing can't disagree with what a commit writes.
 */
import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import { Button } from "../../ui/buttons/Button";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import {
  type Conflict,
  type ConflictOption,
  ConflictResolutionController,
} from "./ConflictResolutionController";
import "./conflicts.css";

export default view(ConflictResolutionController, (resolution) => {
  // `commit` can be taken off the controller because it is an arrow function there; `choose` is a
  // plain method and has to be called on the controller.
  const { conflicts, chosen, commit } = resolution;
  // The conflict with the most options sets the columns: with 2 and 3 options there are three
  // heads. The 0 stands in when there are no conflicts, where Math.max alone would give -Infinity.
  const mostOptions = Math.max(0, ...conflicts.map(({ options }) => options.length));
  return (
    <Window
      title="Conflict Resolution"
      fullScreen
      className="conflict-resolution"
      onClose={() => resolution.close()}
      buttons={
        <Button look="primary" className="tb-shadow" onClick={commit}>
          Commit ({chosen.size} Selected / {conflicts.length - chosen.size} Ignored)
        </Button>
      }
    >
      <div className="conflicts" style={{ "--options": mostOptions } as CSSProperties}>
        <div className="conflict-heads" aria-hidden>
          <span>
            Field
            <br />
            (click to clear selection)
          </span>
          {Array.from({ length: mostOptions }, (_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: options are known by their places
            <span key={index}>Option {index + 1}</span>
          ))}
        </div>
        {conflicts.map((conflict) => (
          <Options key={conflict.id} resolution={resolution} conflict={conflict} />
        ))}
      </div>
    </Window>
  );
});

interface OptionsProps {
  resolution: ConflictResolutionController;
  conflict: Conflict;
}

const Options = observer(({ resolution, conflict }: OptionsProps) => {
  const { id, label, options } = conflict;
  // Undefined while nothing is chosen, which equals no index, so no button is checked. Place 0 is
  // a real choice: compare, don't test for truth.
  const chosen = resolution.chosen.get(id);
  return (
    <div role="radiogroup" aria-label={label} className="conflict">
      <button
        type="button"
        className="conflict-field"
        data-tip="Clear selection"
        onClick={() => resolution.choose(conflict, undefined)}
      >
        {label}
      </button>
      {options.map((option, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: options are known by their places
        <label key={index} className="conflict-option">
          <input
            type="radio"
            name={id}
            aria-label={`Option ${index + 1}`}
            checked={chosen === index}
            onChange={() => resolution.choose(conflict, index)}
          />
          <Content resolution={resolution} option={option} />
        </label>
      ))}
    </div>
  );
});

const Content = observer(
  ({ resolution, option }: { resolution: ConflictResolutionController; option: ConflictOption }) => {
    const { files, text } = option;
    if (!files.length && !text) return <i>Empty</i>;
    return (
      <div className="conflict-content">
        {files.map(({ storeId = "", property }) => {
          // Addresses arrive after the first drawing. Reading the observable map here draws the
          // picture once its address is set; until then, or if the lookup fails, the text below
          // stands in.
          const address = resolution.addresses.get(storeId ?? "");
          return address ? (
            <img key={property} src={address} alt="" />
          ) : (
            <i key={property}>Not on this device</i>
          );
        })}
        {text}
      </div>
    );
  },
);
