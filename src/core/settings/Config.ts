import { observable } from "mobx";
import { deployment } from "./deployment";

class Settings {
  readonly originUrl = deployment.originUrl;
  readonly apiUrl = deployment.apiUrl;
  readonly krylUrl = deployment.krylUrl;

  /** JPEG quality in percent of every picture that is encoded here. */
  readonly photoQuality = 50;
  /** In pixels, for photos of fields that set no length of their own. */
  readonly photoLongEdge = 1000;

  /** The signed-in user's language. */
  @observable accessor locale: string | null = null;
  /** Whether photos taken are also put into the device's album. */
  @observable accessor saveToPhotoAlbum = false;
}

/** The application's settings. */
export const Config = new Settings();
