import { raise } from "../../../base/events/raise";
import { Config } from "../../../core/settings/Config";
import { FileService } from "../../../data/files/FileService";
import { takePicture } from "../../../platform/camera";
import { type AlbumPicture, type DeviceAlbum, phoneShell } from "../../../platform/phoneShell";
import { UI } from "../../../ui/UI";
import type { MediaField } from "../../controls/media/MediaField";
import type { DynamicPanel } from "../../controls/rows/DynamicPanel";
import type { OpenForm } from "../OpenForm";
import { storeUnderMask, underMask } from "../underMask";
import { keepPhoto, longEdgeOf, type StoredPicture, savePhoto, storePicture } from "./photos";
import { LARGEST_FILE } from "./storedFiles";

const albumLimits = { selectMode: 100, maxSelectCount: 25, maxSelectSize: LARGEST_FILE };

/** Takes photos for new rows, one after another where the template wants that, until the user gives up. */
export async function takeMultiplePhotos(form: OpenForm, panel: DynamicPanel): Promise<void> {
  const settings = {
    source: "camera",
    longEdge: longEdgeOf(panel.photoPattern),
    quality: Config.photoQuality,
    saveToPhotoAlbum: Config.saveToPhotoAlbum,
  } as const;
  await underMask(form, "Resizing...", async () => {
    let row = firstFreeRow(form, panel);
    do {
      const picture = await takePicture(settings);
      if (!picture) return;
      await form.store(keepInRow(form, panel, row, storePicture(picture, true)));
      row += 1;
    } while (panel.burstMode);
  });
}

/** Puts each of the files into a row of its own, after those that hold something. */
export async function saveMultiplePhotos(
  form: OpenForm,
  panel: DynamicPanel,
  files: readonly File[],
): Promise<void> {
  if (files.some(({ type }) => !type.startsWith("image/"))) {
    UI.ghostMsg("Only images supported.");
    return;
  }
  const problem = await storeUnderMask(form, "Resizing...", () => saveFiles(form, panel, files));
  if (problem) UI.ghostMsg(problem);
}

/** Lets the user choose pictures of the phone's album. Each gets a row of its own. */
export async function getMultiplePhotoAlbum(form: OpenForm, panel: DynamicPanel): Promise<void> {
  const album = phoneShell()?.album;
  const pictures = (await album?.pick(albumLimits).catch(report)) ?? [];
  if (!album || pictures.length === 0) return;
  await storeUnderMask(form, "Resizing...", () => savePictures(form, panel, album, pictures));
}

/** Returns what went wrong. Photos saved before that stay. */
async function saveFiles(
  form: OpenForm,
  panel: DynamicPanel,
  files: readonly File[],
): Promise<string | undefined> {
  let row = firstFreeRow(form, panel);
  for (const file of files) {
    const field = panel.getImageFieldAt(row) as MediaField | undefined;
    if (!field) {
      const msg = `Bad target on saveMultiplePhotos: ${panel.dataKey}, ${form.document.templateId}`;
      raise({ msg, sourceClass: "saveMultiplePhotos" });
      return "Could not save photos. Please try again.";
    }
    const isSaved = await savePhoto(form, field, file).catch(() => false); // reported by the file store
    if (!isSaved) return "Could not save all photos. Please try again.";
    row += 1;
  }
}

/** A picture that fails doesn't keep the others out. */
async function savePictures(
  form: OpenForm,
  panel: DynamicPanel,
  album: DeviceAlbum,
  pictures: readonly AlbumPicture[],
): Promise<void> {
  let row = firstFreeRow(form, panel);
  for (const picture of pictures) {
    try {
      await keepInRow(form, panel, row, storeAlbumPicture(album, picture));
      row += 1;
    } catch (error) {
      report(error);
      UI.ghostMsg("Could not save all photos. Please try again.");
    }
  }
}

async function storeAlbumPicture(album: DeviceAlbum, picture: AlbumPicture): Promise<StoredPicture> {
  const address = await album.compress({ ...picture, quality: Config.photoQuality });
  return { storeId: await FileService.saveFromFile(null, address) };
}

/** Makes a picture the photo of a row, as soon as it is stored. Rows are added as needed. */
async function keepInRow(
  form: OpenForm,
  panel: DynamicPanel,
  row: number,
  stored: Promise<StoredPicture>,
): Promise<void> {
  const { storeId, marker } = await stored;
  const field = panel.getImageFieldAt(row) as MediaField | undefined;
  if (field) await keepPhoto(form, field, storeId, marker);
}

/** The first row after those that hold something. The number that a counter stores of its own row is nothing. */
function firstFreeRow({ document }: OpenForm, { dataKey, children }: DynamicPanel): number {
  const { data, files, attachments } = document;
  const keys = [
    ...data.map(({ k }) => k),
    ...files.map(({ key }) => key),
    ...attachments.flatMap((attachment) => attachment.keys ?? []),
  ];
  const isFree = (row: number) => {
    const numbers = children[row]?.all("counter").map((counter) => counter.dataKey);
    return !keys.some((key) => key.startsWith(`${dataKey}.${row}.`) && !numbers?.includes(key));
  };
  let row = document.countData(dataKey!);
  while (row > 0 && isFree(row - 1)) row -= 1;
  return row;
}

function report(error: unknown): undefined {
  raise({ msg: `Photo album: ${error}`, sourceClass: "getMultiplePhotoAlbum" });
}
