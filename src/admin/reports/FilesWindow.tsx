/*
 * Draws the file list with its upload button and makes the whole window a drop target. The button
 * and a drop both end in the controller's `upload`.
 */
import { useCallback } from "react";
import { FileButton } from "../../ui/buttons/FileButton";
import { takeFiles } from "../../ui/gestures/takeFiles";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { EXTENSION, FilesController } from "./FilesController";

export default view(FilesController, ({ grid, inputs, isBusy, upload }: FilesController) => (
  <GridWindow
    title="Resource Files"
    grid={grid}
    width={640}
    height="90%"
    origin={inputs.origin}
    buttons={
      <FileButton
        glyph="upload"
        look="primary"
        disabled={isBusy}
        files={{ accept: EXTENSION, multiple: true, pick: upload }}
      >
        Upload New File
      </FileButton>
    }
  >
    <DropOnWindow drop={upload} />
  </GridWindow>
));

/** Lets files be dropped anywhere on the window that it stands in. */
function DropOnWindow({ drop }: { drop(files: File[]): unknown }) {
  // Stays the same function while `drop` does. A new one on each render would make React detach
  // and attach the ref, and call `takeFiles` again.
  const listen = useCallback(
    (inner: HTMLElement | null) => {
      const window = inner?.closest<HTMLElement>(".window");
      return window ? takeFiles(window, { drop }) : undefined;
    },
    [drop],
  );
  return <span ref={listen} hidden />;
}
