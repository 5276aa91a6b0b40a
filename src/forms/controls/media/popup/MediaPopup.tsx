import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useState } from "react";
import { IconButton } from "../../../../ui/buttons/IconButton";
import { takeFiles } from "../../../../ui/gestures/takeFiles";
import { Toolbar } from "../../../../ui/layouts/Toolbar";
import { Window } from "../../../../ui/windows/Window";
import type { MediaField } from "../MediaField";
import "./popup.css";

interface MediaPopupProps {
  field: MediaField;
  title: string;
  /** What the user can do with the field, unless it is only to be looked at. */
  tools: ReactNode;
  /** Where the toolbar has less room than this, buttons show only their icons. */
  iconsBelow: number;
  /** Takes files that are dropped anywhere on the window. */
  drop?: (files: File[]) => void;
  /** Something below the toolbar is pressed. */
  press?: (target: Element) => void;
  children: ReactNode;
}

/** Fills the screen with what a field holds. */
export const MediaPopup = observer((props: MediaPopupProps) => {
  const { field, title, tools, iconsBelow, drop, press, children } = props;
  const [content, setContent] = useState<HTMLElement | null>(null);
  const close = () => field.close();

  useEffect(() => void showFullPictures(field), [field]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is dropped goes to the same field
  useEffect(() => {
    if (content && drop) return takeFiles(content, { accepts: () => field.isEditable, drop });
  }, [content, field]);

  return (
    <Window
      title={String(field.get("label") || title)}
      className="media-popup"
      fullScreen
      origin={field.element}
      onClose={close}
      toolbar={
        <Toolbar label={title} iconsBelow={iconsBelow} className="vexo-popup_toolbar">
          <span className="space" />
          {field.isEditable && tools}
          <span className="space" />
          <IconButton glyph="xmark" label="Close" onClick={close} />
        </Toolbar>
      }
    >
      <div
        ref={setContent}
        className="media-popup-content"
        onPointerDown={({ target }) => press?.(target as Element)}
      >
        {children}
      </div>
    </Window>
  );
});

/** Puts the full pictures in the place of those that the server has reduced for the page, once they have come. */
async function showFullPictures(field: MediaField): Promise<void> {
  const waiting = Object.entries(field.initialURLs ?? {});
  await Promise.all(waiting.map(([property, address]) => showFull(field, property, address)));
}

async function showFull(field: MediaField, property: string, address: string): Promise<void> {
  const reduced = field.get(property);
  const image = new Image();
  image.src = address;
  const isThere = await image.decode().then(
    () => true,
    () => false, // offline, the reduced one stays
  );
  // The user may have taken another photo meanwhile.
  if (isThere && !field.isDestroyed && field.get(property) === reduced) field.set({ [property]: address });
}
