import { Config } from "../../core/settings/Config";
import { deployment } from "../../core/settings/deployment";
import { Languages } from "../../data/languages/Languages";

/** Where the map control's script is, for a language and a country. */
export class UrlResolver {
  constructor(
    /** A language's code; the application's when not given. */
    readonly language?: string,
    /** A country's name, in capitals. */
    readonly country?: string,
  ) {}

  resolve(callback: string): string {
    const host = this.country === "CHINA" ? deployment.chinaMapHost : deployment.mapHost;
    const language = Languages.find(this.language ?? Config.locale ?? undefined);
    const query = new URLSearchParams({ callback, setMkt: "en-US" });
    if (language?.code) query.set("setLang", language.code);
    if (language?.region) query.set("UR", language.region);
    return `${host}/api/maps/mapcontrol?${query}`;
  }
}
