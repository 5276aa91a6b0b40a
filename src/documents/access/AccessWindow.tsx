/*
 * Draws the window around the controller's grid, with buttons for all rows at once. The buttons
 * keep no state of their own: they read the rows while drawing, are drawn again by the observer
 * when an edit changes what they read, and hand each click to the controller or the rows.
 */
import { observer } from "mobx-react-lite";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { CheckMark } from "../../ui/CheckMark";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { pageSize } from "../../ui/pageSize";
import { view } from "../../ui/screens";
import { AccessController } from "./AccessController";
import "./access.css";

const CHECK_ALL_TEXT = "Grant/Revoke Access for All";

export default view(AccessController, (access) => (
  <GridWindow
    title={`Manage Access for ${access.forms.map(({ title = "" }) => `"${title}"`).join(", ")}`}
    className="access"
    width={1024}
    height="90%"
    grid={access.grid}
    buttons={<Buttons access={access} />}
  />
));

const Buttons = observer(({ access }: { access: AccessController }) => {
  // areAllGranted has three results, and undefined is announced as "mixed".
  const { members } = access;
  const isEmpty = !members.withUser.length;
  // Below 768 the captions give way to icons, while the labels still name the buttons for screen
  // readers.
  const isNarrow = pageSize.width < 768;
  const revert = {
    glyph: "rotate-left",
    disabled: !members.isModified,
    // Wrapped so that the click event isn't passed as the list of members to revert.
    onClick: () => members.revert(),
  } as const;
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: the box follows the rows, never the click itself */}
      <button
        type="button"
        role="checkbox"
        className="access-all"
        aria-label={CHECK_ALL_TEXT}
        aria-checked={members.areAllGranted ?? "mixed"}
        disabled={isEmpty}
        onClick={access.checkAll}
      >
        <span aria-hidden>
          <CheckMark checked={members.areAllGranted} disabled={isEmpty} />
        </span>
        {!isNarrow && CHECK_ALL_TEXT}
      </button>
      <span className="space" />
      {isNarrow ? (
        <IconButton label="Revert Changes" {...revert} />
      ) : (
        <Button {...revert}>Revert Changes</Button>
      )}
      <Button look="primary" glyph="floppy-disk" disabled={!members.isModified} onClick={access.save}>
        Save and Close
      </Button>
    </>
  );
});
