import { wait } from "../../../base/dates/clock";
import { raise } from "../../../base/events/raise";
import type { Component } from "../../../ui/Component";
import { type FileControl, showsFile } from "../kinds";
import { MediaField } from "../media/MediaField";

/** Nobody waits longer for a picture before he can go on. */
const LONGEST = 10_000;

/** Resolves when the pictures, drawings and thumbnails below a drawn component have loaded or failed. */
export async function watchMedia(component: Component): Promise<void> {
  const loading = component.all(showsFile, { madeOnly: true }).filter(isLoading);
  const failed = (await Promise.all(loading.map(outcome))).filter((name) => name !== undefined);
  if (failed.length > 0) {
    raise({ msg: `Failed to load resources for keys: ${failed.join(", ")}`, sourceClass: component.type });
  }
}

/** Whether a picture is on its way to a component that is drawn. */
export function isLoading({ element, isLoading }: FileControl): boolean {
  return element !== undefined && isLoading;
}

/** Resolves with the name of a picture that has failed, else with nothing. */
function outcome(media: FileControl): Promise<string | undefined> {
  return new Promise((resolve) => {
    const { ended } = media;
    const name = media.dataKey ?? media.itemId ?? media.type;
    media.on("load", () => resolve(undefined), ended);
    media.on("error", () => resolve(name), ended);
    if (media instanceof MediaField) media.on("undraw", () => resolve(undefined), ended); // its row has left the view
    ended.addEventListener("abort", () => resolve(undefined));
    void wait(LONGEST).then(() => resolve(undefined));
  });
}
