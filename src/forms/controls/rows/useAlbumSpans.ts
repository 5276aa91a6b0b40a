/*
 * Watches the rows of a panel and sets the width and span of each row and the size of its photo.
 * It does nothing before the width is known or while a photo is loading. The spans are worked out
 * for the whole album at once, then written in one action.
 */
import { autorun, runInAction } from "mobx";
import { useEffect } from "react";
import { scale } from "../../../base/numbers/scale";
import { marginsOf, readLayout } from "../../../ui/components/layout/readLayout";
import type { MediaField } from "../media/MediaField";
import { isLoading } from "../pages/watchMedia";
import { albumSpans } from "./albumSpans";
import type { DynamicPanel } from "./DynamicPanel";

/** Gives the photos of an album that is laid out as a table the columns that they need, once they have loaded. */
export function useAlbumSpans(panel: DynamicPanel, width: number): void {
  useEffect(() => {
    if (!width) return;
    // Rows and photos that come together are arranged together.
    return autorun(() => arrangePhotos(panel, width), { delay: 100 });
  }, [panel, width]);
}

function arrangePhotos(panel: DynamicPanel, width: number): void {
  const { photoPattern, pattern } = panel;
  const layout = readLayout(panel);
  const columns = layout.type === "table" ? Number(layout.columns) : 0;
  if (!columns || !photoPattern || pattern?.width) return;
  const images = panel.children.map((_, row) => panel.getImageFieldAt(row) as MediaField | undefined);
  // One photo that is still loading holds back the album, because its span decides where the next
  // ones fall.
  if (images.some((image) => image && isLoading(image))) return;

  const height = Number(photoPattern.height) || 0;
  const photos = images.map((image) => {
    if (!image?.loaded) return undefined;
    const { naturalWidth, naturalHeight } = image;
    return { height, naturalWidth, naturalHeight };
  });
  const spans = albumSpans(photos, columns, width / columns);
  runInAction(() => {
    for (const [at, photo] of photos.entries()) {
      const row = panel.children[at];
      // With a width of 800, 4 columns, a span of 2 and margins of 10, the photo gets 800 * 2 / 4
      // - 10 = 390.
      const room = (spans[at] * width) / columns - marginsOf(row).width;
      row.set({
        colspan: photo ? spans[at] : pattern?.colspan,
        width: photo && room,
      });
      // A row without a loaded photo goes back to the sizes of the pattern.
      const size = photo && scale(photo.naturalWidth, photo.naturalHeight, room, height);
      images[at]?.set({
        width: size?.width ?? photoPattern.width,
        height: size?.height ?? photoPattern.height,
      });
    }
  });
}
