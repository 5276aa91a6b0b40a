import { useState } from "react";
import { Button, type ButtonLook } from "../../../src/ui/buttons/Button";
import { FileButton } from "../../../src/ui/buttons/FileButton";
import { IconButton } from "../../../src/ui/buttons/IconButton";
import { SplitButton } from "../../../src/ui/buttons/SplitButton";
import { ToggleGroup } from "../../../src/ui/buttons/ToggleGroup";
import { Toolbar } from "../../../src/ui/layouts/Toolbar";
import { UI } from "../../../src/ui/UI";
import { Example } from "../Example";

const colors = ["primary", "secondary", "error", "success", "warning", "info"] as const;
const variants = ["contained", "outlined", "text"] as const;

function Draw() {
  const [pressed, setPressed] = useState(true);
  const [view, setView] = useState<string | undefined>("list");
  const [day, setDay] = useState<string>();
  const menu = [{ text: "With identical key" }, { text: "With new key" }];
  return (
    <>
      {variants.map((variant) => (
        <Example key={variant} title={`Looks: ${variant}`}>
          {colors.map((color) => (
            <Button key={color} look={`vexo-button-${variant}-${color}` as ButtonLook}>
              {color}
            </Button>
          ))}
          <Button look={`vexo-button-${variant}-primary`} disabled>
            disabled
          </Button>
        </Example>
      ))}
      <Example title="With an icon, a tip, a menu, as a switch">
        <Button glyph={0xf067}>New</Button>
        <Button
          disabled
          glyph={0xf067}
          tip={"Not compatible with different templates.\nSelect one template only."}
        >
          Disabled, says why
        </Button>
        <Button glyph={0xf141} menu={menu}>
          Menu
        </Button>
        <Button glyph={0xf0b0} pressed={pressed} onClick={() => setPressed(!pressed)}>
          Filters
        </Button>
        <SplitButton glyph={0xf0ea} menu={menu} onClick={() => UI.ghostMsg("Pasted")}>
          Paste
        </SplitButton>
        <FileButton
          glyph={0xf093}
          files={{
            multiple: true,
            accept: "image/*",
            pick: (files) => UI.ghostMsg(`${files.length} chosen`),
          }}
        >
          Upload
        </FileButton>
      </Example>
      <Example title="Icons only">
        <IconButton glyph={0xf303} label="Edit" />
        <IconButton glyph={0xf1f8} label="Delete" disabled tip="Locked by somebody else" />
        <IconButton glyph={0xf06e} label="Watch" pressed />
        <IconButton glyph={0xf142} label="More" menu={menu} menuAlign="tr-br?" />
      </Example>
      <Example title="Exactly one, or at most one">
        <ToggleGroup
          label="View"
          value={view}
          onChange={setView}
          iconsOnly
          choices={[
            { value: "list", text: "List", glyph: 0xf03a },
            { value: "tiles", text: "Tiles", glyph: 0xf009 },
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
            <Button glyph={0xf303}>Edit</Button>
            <Button glyph={0xf0c0}>Manage Access</Button>
            <Button glyph={0xf064}>Share To Partner</Button>
            <span className="space" />
            <Button glyph={0xf00d} look="vexo-button-text-primary">
              Exit
            </Button>
          </Toolbar>
        </div>
      </Example>
    </>
  );
}

export default { title: "Buttons", order: 1, Draw };
