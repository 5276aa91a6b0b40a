/*
 * Shows the buttons in their looks and states: with icons, tips and menus, as switches, as groups
 * to choose from and in a toolbar. `Draw` keeps what is pressed or chosen in React state and
 * passes it back to the controls, so they react to clicks as they would in a real window. Pasting
 * and choosing files only bring up a short message.
 */
import { useState } from "react";
import { Button, type ButtonLook } from "../../../src/ui/buttons/Button";
import { FileButton } from "../../../src/ui/buttons/FileButton";
import { IconButton } from "../../../src/ui/buttons/IconButton";
import { SplitButton } from "../../../src/ui/buttons/SplitButton";
import { ToggleGroup } from "../../../src/ui/buttons/ToggleGroup";
import { Toolbar } from "../../../src/ui/layouts/Toolbar";
import { UI } from "../../../src/ui/UI";
import { Example } from "../Example";

/**
 * The type rejects a name that isn't a look, but doesn't notice a look that is absent from this
 * list.
 */
const looks: ButtonLook[] = ["primary", "danger", "outlined", "text", "quiet"];

/**
 * The state belongs to this component, so it starts anew whenever the section is opened again.
 */
function Draw() {
  // The button doesn't turn its state itself: it shows `pressed`, and its click sets the opposite.
  const [pressed, setPressed] = useState(true);
  // Starts with a choice, as the group with "List" and "Tiles" is the one where exactly one is
  // chosen.
  const [view, setView] = useState<string | undefined>("list");
  // Starts as undefined, which stands for no choice. The group of days has `mayBeNone`, so this is
  // a state it may also return to.
  const [day, setDay] = useState<string>();
  // Shared by the plain, the split and the icon button. The entries have a text but no handler of
  // their own.
  const menu = [{ text: "With identical key" }, { text: "With new key" }];
  return (
    <>
      <Example title="Looks">
        {looks.map((look) => (
          <Button key={look} look={look}>
            {look}
          </Button>
        ))}
        <Button disabled>disabled</Button>
      </Example>
      <Example title="With an icon, a tip, a menu, as a switch">
        <Button glyph="plus">New</Button>
        <Button
          disabled
          glyph="plus"
          tip={"Not compatible with different templates.\nSelect one template only."}
        >
          Disabled, says why
        </Button>
        <Button glyph="ellipsis" menu={menu}>
          Menu
        </Button>
        <Button glyph="filter" pressed={pressed} onClick={() => setPressed(!pressed)}>
          Filters
        </Button>
        <SplitButton glyph="paste" menu={menu} onClick={() => UI.ghostMsg("Pasted")}>
          Paste
        </SplitButton>
        <FileButton
          glyph="upload"
          files={{
            multiple: true,
            accept: "image/*",
            // Nothing is uploaded; the message just tells how many files were picked.
            pick: (files) => UI.ghostMsg(`${files.length} chosen`),
          }}
        >
          Upload
        </FileButton>
      </Example>
      <Example title="Icons only">
        <IconButton glyph="pencil" label="Edit" />
        <IconButton glyph="trash" label="Delete" disabled tip="Locked by somebody else" />
        <IconButton glyph="eye" label="Watch" pressed />
        <IconButton glyph="ellipsis-vertical" label="More" menu={menu} menuAlign="tr-br?" />
      </Example>
      <Example title="Exactly one, or at most one">
        <ToggleGroup
          label="View"
          value={view}
          onChange={setView}
          iconsOnly
          choices={[
            { value: "list", text: "List", glyph: "list" },
            { value: "tiles", text: "Tiles", glyph: "table-cells-large" },
          ]}
        />
        <ToggleGroup
          label="Day"
          value={day}
          onChange={setDay}
          mayBeNone
          choices={["Today", "Week", "Month"].map((text) => ({ value: text, text }))}
        />
      </Example>
      <Example title="A toolbar that shows only icons when there is little room">
        <div style={{ width: "100%", border: "1px solid var(--palette-divider)" }}>
          <Toolbar label="Document" iconsBelow={600}>
            <Button glyph="pencil">Edit</Button>
            <Button glyph="users">Manage Access</Button>
            <Button glyph="share">Share To Partner</Button>
            <span className="space" />
            <Button glyph="xmark" look="text">
              Exit
            </Button>
          </Toolbar>
        </div>
      </Example>
    </>
  );
}

/**
 * Has the same order as "Fields", so the title decides and "Buttons" comes before it.
 */
export default { title: "Buttons", order: 1, Draw };
