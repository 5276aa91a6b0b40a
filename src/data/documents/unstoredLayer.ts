import { deviceNotes } from "../../base/page/deviceNotes";
import { FileService } from "../files/FileService";
import { replaceFile } from "../files/replaceFile";
import { Forms } from "./Forms";

interface DrawnLayer {
  documentId?: string;
  key?: string;
  /** A data URL. */
  layer: string;
}

const STATE = "unstored-layer";

/** What was drawn last, until it is among the device's files: a page that closes leaves no time for that. */
export const unstoredLayer = {
  keep(drawn: DrawnLayer): void {
    deviceNotes.save(STATE, drawn);
  },

  /** Unless the user has drawn more since. */
  drop({ layer }: DrawnLayer): void {
    if (deviceNotes.load<DrawnLayer>(STATE)?.layer === layer) deviceNotes.save(STATE, null);
  },

  /** Puts what the last page had no time for into its document. */
  async recover(): Promise<void> {
    const { documentId, key, layer } = deviceNotes.load<DrawnLayer>(STATE) ?? {};
    const document = Forms.find(documentId);
    if (document && key && layer) {
      replaceFile(document.files, key, "canvasSrc", await FileService.save(null, layer));
      document.saveOnEdit();
    }
    deviceNotes.save(STATE, null);
  },
};
