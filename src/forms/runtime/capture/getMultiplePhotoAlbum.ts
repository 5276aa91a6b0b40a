/*
 * Has the phone's album pick pictures, then compresses, stores and places them one after another
 * under a single mask. The whole run is handed to the form as one piece of storing. Failures are
 * reported, and a picture that fails costs only itself.
 */
import { raise } from "../../../base/events/raise";
import { Config } from "../../../core/settings/Config";
import { FileService } from "../../../data/files/FileService";
import { type AlbumPicture, type DeviceAlbum, phoneShell } from "../../../platform/phoneShell";
import { UI } from "../../../ui/UI";
import type { DynamicPanel } from "../../controls/rows/DynamicPanel";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { keepInRow } from "./keepInRow";
import { LARGEST_FILE } from "./largestFile";

const limits = { selectMode: 100, maxSelectCount: 25, maxSelectSize: LARGEST_FILE };

/** Lets the user choose pictures of the phone's album. Each gets a row of its own. */
export async function getMultiplePhotoAlbum(form: OpenForm, panel: DynamicPanel): Promise<void> {
  const album = phoneShell()?.album;
  // No shell, a failed pick and an empty choice all end as an empty list, and no mask appears.
  const pictures = (await album?.pick(limits).catch(report)) ?? [];
  if (!album || pictures.length === 0) return;
  await underMask(form, "Resizing...", () => form.store(keepAll(form, panel, album, pictures)));
}

/** One that fails doesn't keep the others out. */
async function keepAll(
  form: OpenForm,
  panel: DynamicPanel,
  album: DeviceAlbum,
  pictures: readonly AlbumPicture[],
): Promise<void> {
  // The number of rows with data is also the index of the first row to use, 0 when there are none.
  let row = form.document.countData(panel.dataKey!);
  for (const picture of pictures) {
    try {
      await keepInRow(form, panel, row, store(album, picture));
      // Moves on only after success, so a failure leaves no gap: of a, bad and b, the last goes to
      // row 1.
      row += 1;
    } catch (error) {
      report(error);
      UI.ghostMsg("Could not save all photos. Please try again.");
    }
  }
}

async function store(album: DeviceAlbum, picture: AlbumPicture): Promise<{ storeId: string }> {
  const address = await album.compress({ ...picture, quality: Config.photoQuality });
  return { storeId: await FileService.saveFromFile(null, address) };
}

function report(error: unknown): undefined {
  raise({ msg: `Photo album: ${error}`, sourceClass: "getMultiplePhotoAlbum" });
}
