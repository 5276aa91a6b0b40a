/*
 * Shows windows, message boxes, short messages, floating panels and masks, each opened by a
 * button. Windows and panels follow one pattern: the pressed button is kept in state, which both
 * opens the window or panel and tells it where it belongs, and clearing that state closes it. The
 * boxes need no state here, as they are opened by calls, and some handlers wait for their answer
 * or for time to pass.
 */
import { type ReactNode, useRef, useState } from "react";
import { wait } from "../../../src/base/dates/clock";
import { Progress } from "../../../src/ui/boxes/Progress";
import { Button } from "../../../src/ui/buttons/Button";
import { IconButton } from "../../../src/ui/buttons/IconButton";
import { FloatingPanel } from "../../../src/ui/panels/FloatingPanel";
import { UI } from "../../../src/ui/UI";
import { Mask } from "../../../src/ui/windows/Mask";
import { Window, type WindowProps } from "../../../src/ui/windows/Window";
import { Example } from "../Example";

const TEXT =
  "The cold store was inspected on Monday. Two of the forty pallets were above the limit of 4 °C and have been moved. ";

/**
 * A button with the window it opens. The other settings are spread after the defaults, so an
 * example can replace any of them, such as the buttons or the origin. Without children the window
 * holds the sample text.
 */
function Opener({ name, children, ...settings }: { name: string; children?: ReactNode } & WindowProps) {
  // The element is also the flag: undefined means closed, so there can't be an open window without
  // an origin.
  const [origin, setOrigin] = useState<Element>();
  const close = () => setOrigin(undefined);
  return (
    <>
      <Button onClick={(event) => setOrigin(event.currentTarget)}>{name}</Button>
      {origin && (
        <Window
          title={name}
          origin={origin}
          onClose={close}
          buttons={
            <>
              <Button onClick={close}>Cancel</Button>
              <Button look="primary" onClick={close}>
                Save
              </Button>
            </>
          }
          {...settings}
        >
          {children ?? TEXT}
        </Window>
      )}
    </>
  );
}

function PanelExample() {
  // Works like the origin of a window: the panel exists as long as there is an element to place it
  // at.
  const [at, setAt] = useState<Element>();
  return (
    <>
      <Button onClick={(event) => setAt(event.currentTarget)}>Floating panel</Button>
      {at && (
        <FloatingPanel at={at} label="Details" onClose={() => setAt(undefined)} takesFocus>
          <div style={{ width: 260, padding: 16 }}>{TEXT}</div>
        </FloatingPanel>
      )}
    </>
  );
}

function MaskExample() {
  const [masked, setMasked] = useState<string>();
  // The text itself switches the mask on, and undefined takes it off again. As the wait doesn't
  // block, the page stays alive during those two seconds.
  const mask = async () => {
    setMasked("Loading...");
    await wait(2000);
    setMasked(undefined);
  };
  return (
    <div style={{ padding: 16 }}>
      <p>{TEXT}</p>
      <Button onClick={mask}>Mask this for 2 s</Button>
      <Mask text={masked} />
    </div>
  );
}

/**
 * Plays a transfer of 20 items without moving any data.
 */
async function transfer(): Promise<void> {
  const progress = Progress.open();
  // All items are announced first, so the total is known before the first one is finished.
  for (let i = 0; i < 20; i++) progress.update("+");
  // Finishes one item every 200 ms, about 4 s in all. A falsy answer from update ends the loop
  // early, before the remaining items are counted off.
  for (let i = 0; i < 20 && progress.update("-"); i++) await wait(200);
  // Leaves the last state visible for half a second; the box is closed by the next line in either
  // case, after a full run or an early end.
  await wait(500);
  progress.end();
}

/**
 * The keys of the buttons are what the box answers with, while their values are what the user
 * reads.
 */
async function askName(): Promise<void> {
  const buttons = { cancel: "Keep", ok: "Rename" };
  const { button, text } = await UI.messageBox({
    title: "Rename",
    message: "New name:",
    buttons,
    input: "Filter 1",
  });
  // Only "ok" counts as a yes, so an answer of any other kind keeps the name.
  UI.ghostMsg(button === "ok" ? `Renamed to ${text}` : "Kept");
}

/**
 * One opener is placed inside the window of another to show stacked windows, and the movable one
 * turns modal off so that the page behind it stays in use.
 */
function Draw() {
  const nested = useRef<HTMLDivElement>(null);
  return (
    <>
      <Example title="Windows">
        <Opener name="Small" />
        <Opener
          name="With everything in its header"
          icon="file-lines"
          subtitle="Inspection 4711, supplier Northwind"
          width={720}
          height={420}
          tools={
            <IconButton
              glyph="ellipsis-vertical"
              label="More"
              menu={[{ text: "Print" }, { text: "Share" }]}
            />
          }
        >
          {TEXT.repeat(20)}
        </Opener>
        <Opener name="Window in a window">
          <div ref={nested}>
            <Opener name="One more" width={360} />
          </div>
        </Opener>
        <Opener
          name="Movable, not modal"
          modal={false}
          movable
          resizable
          maximizable
          width={360}
          height={300}
        />
        <Opener name="Full screen" fullScreen />
      </Example>
      <Example title="Boxes">
        <Button onClick={() => UI.alert("Upload", "All documents are uploaded.")}>Alert</Button>
        <Button onClick={() => UI.confirm("Share", "Share this document with 3 partners?")}>Question</Button>
        <Button
          onClick={() => UI.confirmWarning("Leave channel", "Are you sure you want to leave the channel?")}
        >
          Warning
        </Button>
        <Button onClick={askName}>With a text</Button>
        <Button onClick={transfer}>Progress</Button>
      </Example>
      <Example title="Short messages">
        <Button onClick={() => UI.ghostMsg("Saved")}>Short</Button>
        <Button onClick={() => UI.ghostMsg(`Not saved.<br>${TEXT}`, "triangle-exclamation")}>
          Long, with an icon
        </Button>
      </Example>
      <Example title="Panels">
        <PanelExample />
      </Example>
      <Example title="Masks" height={140}>
        <MaskExample />
      </Example>
    </>
  );
}

export default { title: "Windows", order: 3, Draw };
