import type { DynamicPanel } from "../../controls/rows/DynamicPanel";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { keepPhoto } from "./keepPhoto";
import type { StoredPicture } from "./storePicture";

/** Makes a picture the photo of a row, as soon as it is stored. Rows are added as needed. */
export async function keepInRow(
  form: OpenForm,
  panel: DynamicPanel,
  row: number,
  stored: Promise<StoredPicture>,
): Promise<void> {
  const { storeId, marker } = await stored;
  const field = panel.getImageFieldAt(row) as MediaControl | undefined;
  if (field) await keepPhoto(form, field, storeId, marker);
}
