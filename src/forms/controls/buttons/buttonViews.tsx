/*
 * Turns the state of the form's button components into React nodes. The drawComponents calls tie a
 * component class to its drawing, and they go through draw, which builds one common Button and
 * takes what differs between the kinds as a Drawing. Clicks, picked colours and picked files go
 * back into methods of the component, which change its settings or fire events. Whether the
 * palette or the photo choice is open is kept on the component too, as isOpen and isPicking, so
 * these functions hold no state of their own.
 */
import type { ReactNode } from "react";
import { Info } from "../../../core/settings/Info";
import { Button, type ButtonProps } from "../../../ui/buttons/Button";
import { FileButton } from "../../../ui/buttons/FileButton";
import { aroundFileInput, FileInput, type PickedFiles } from "../../../ui/buttons/FileInput";
import { classNames } from "../../../ui/classNames";
import { boxStyle } from "../../../ui/components/boxStyle";
import { drawComponents } from "../../../ui/components/ComponentView";
import { Palette } from "../../../ui/fields/Palette";
import { Glyph } from "../../../ui/Glyph";
import { FloatingPanel } from "../../../ui/panels/FloatingPanel";
import { ActionButton } from "./ActionButton";
import { AttachmentButton } from "./AttachmentButton";
import { ColorButton } from "./ColorButton";
import { FormButton } from "./FormButton";
import { PhotoButton } from "./PhotoButton";
import "./buttons.css";

drawComponents(FormButton, (button) => draw(button));

// An idle button leaves no element on the page, while an inert one is still drawn, but disabled.
drawComponents(ActionButton, (button) => (button.isIdle ? null : draw(button, { pressed: button.pressed })));

drawComponents(AttachmentButton, (button) =>
  draw(button, {
    className: classNames("attachmentbutton", button.isInvalid && "invalid-field"),
    counter: button.attachments.length,
  }),
);

// The panel is placed at the button's element, so it waits until there is one. Choosing a colour
// closes the panel through choose; onClose covers leaving it without a choice, which fires no
// select event.
drawComponents(ColorButton, (button) => (
  <>
    {draw(button, { color: button.color, "aria-expanded": button.isOpen })}
    {button.isOpen && button.element && (
      <FloatingPanel
        at={button.element}
        align="t-b?"
        label={button.label}
        className="color-menu"
        onClose={() => button.set({ isOpen: false })}
      >
        <Palette colors={button.colors} chosen={button.chosen} pick={(color) => button.choose(color)} />
      </FloatingPanel>
    )}
  </>
));

// takesFiles is false whenever hasPicker is true, so a press leads either to the file chooser or
// to the panel, not to both.
drawComponents(PhotoButton, (button) =>
  button.isIdle ? null : (
    <>
      {draw(button, { pressed: button.pressed, files: button.takesFiles ? filesFor(button) : undefined })}
      {button.isPicking && button.element && <PhotoPicker button={button} at={button.element} />}
    </>
  ),
);

/**
 * What one kind of button adds to the common drawing. Fields that draw doesn't take out by name,
 * here pressed and aria-expanded, are handed to Button as they are.
 */
interface Drawing {
  className?: string;
  pressed?: boolean;
  color?: string;
  /** A small number at the icon; 0 shows none. */
  counter?: number;
  /** Makes the button open the file chooser. */
  files?: PickedFiles;
  "aria-expanded"?: boolean;
}

function draw(button: FormButton, drawing: Drawing = {}): ReactNode {
  // The default holds only where color is undefined, so a ColorButton shows its chosen colour and
  // other kinds their iconColor.
  const { className, color = button.iconColor, counter, files, ...rest } = drawing;
  const { text, label, tip, isInert } = button;
  // A button with neither text nor width is at least 40 pixels wide, unless boxStyle, spread
  // later, says otherwise. The label is set here only where nothing else names the button: visible
  // text does so itself, and a file input carries the label on its own.
  const props: ButtonProps = {
    ...rest,
    ref: button.drawnAs,
    className: classNames("form-button", !text && "button-medium-glyph", className, button.cls),
    style: { minWidth: text || button.width ? undefined : 40, ...boxStyle(button) },
    tip,
    "aria-label": text || files ? undefined : label,
    disabled: isInert,
    onClick: () => button.press(),
  };
  // The props for a file input come last, so they win over those above. A counter of 0 becomes
  // undefined, which leaves the attribute out.
  return (
    <Button {...props} {...(files && aroundFileInput)}>
      <Glyph code={button.glyph} style={{ color }} data-counter={counter || undefined} />
      {text && <span className="form-button-text">{text}</span>}
      {files && <FileInput {...files} disabled={isInert} label={label} />}
    </Button>
  );
}

/** With the camera, a phone's browser takes one photo and offers no album. */
function filesFor(button: PhotoButton): PickedFiles {
  const { mediaType, multiple } = button;
  return {
    accept: `${mediaType}/*`,
    multiple,
    capture: !multiple,
    pick: (files) => button.takeFiles(files),
  };
}

/**
 * Both choices end in a method that sets isPicking to false before it fires its event; onClose
 * does the same without an event.
 */
function PhotoPicker({ button, at }: { button: PhotoButton; at: Element }) {
  const look = "text";
  const album = { look, glyph: "image" } as const;
  // Album overrides the capture of filesFor, which would be true for a single photo and ask for
  // the camera again. Without a native file dialog, the getphotoalbum event leaves the work to a
  // listener.
  return (
    <FloatingPanel
      at={at}
      align="c-c?"
      label={button.label}
      className="photo-picker"
      onClose={() => button.set({ isPicking: false })}
    >
      <Button look={look} glyph="camera" onClick={() => button.takePhoto()}>
        Photo
      </Button>
      {Info.supportsNativeFileDialog ? (
        <FileButton {...album} files={{ ...filesFor(button), capture: false }}>
          Album
        </FileButton>
      ) : (
        <Button {...album} onClick={() => button.openAlbum()}>
          Album
        </Button>
      )}
    </FloatingPanel>
  );
}
