import { viewState } from "../base/page/viewState";
import { decodeJson } from "../base/transfer/http";

/** The document that is being filled in, and the page that is shown of it. */
interface Place {
  id?: string;
  page?: number;
}

const NAME = "open-page";

/** Notes where its user is, as phones throw a page out by themselves: each tab finds its own place, a new one the last. */
export const openPlace = {
  load: (): Place =>
    (decodeJson(sessionStorage.getItem(NAME) ?? "null") as Place | null) ?? viewState.load<Place>(NAME) ?? {},

  save(place: Place): void {
    sessionStorage.setItem(NAME, JSON.stringify(place));
    viewState.save(NAME, place);
  },
};
