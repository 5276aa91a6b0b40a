import type { MediaField } from "../MediaField";

/** Puts the full pictures in the place of those that the server has reduced for the page, once they have come. */
export async function showFullPictures(field: MediaField): Promise<void> {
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
