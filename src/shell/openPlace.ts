import { viewState } from "../base/page/viewState";

/** The document that is being filled in, and the page that is shown of it. */
interface Place {
  id?: string;
  page?: number;
}

const NAME = "open-page";

/** Notes on the device where its user is: phones throw a page out by themselves. */
export const openPlace = {
  load: (): Place => viewState.load<Place>(NAME) ?? {},
  save: (place: Place) => viewState.save(NAME, place),
};
