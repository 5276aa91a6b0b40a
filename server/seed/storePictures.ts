import { readFile } from "node:fs/promises";
import type { FileStore } from "../http/openFileStore.ts";
import type { FileRef } from "../records/FormContent.ts";
import type { User } from "../records/records.ts";

/** A data key, a file among the example pictures, and the property of the field that shows it. */
export type Picture = [key: string, name: string, property?: "canvasSrc" | "thumbSrc"];

/** Stores example pictures as the files of a document. */
export function storePictures(files: FileStore, owner: User, pictures: Picture[]): Promise<FileRef[]> {
  return Promise.all(
    pictures.map(async ([key, name, property = "src"]) => {
      const bytes = await readFile(new URL(`./pictures/${name}`, import.meta.url));
      const { fileId } = await files.add(bytes, name.endsWith(".mp4") ? "video/mp4" : "image/svg+xml", owner);
      return { key, property, fileId };
    }),
  );
}
