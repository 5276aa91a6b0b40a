import { Request } from "../../core/requests/Request";
import type { ResourceDetail } from "./ResourceDetail";

/** What the report service needs to show a report. */
export interface EmbedConfig {
  /** The report's id at the service. */
  Id: string;
  embedUrl: string;
  embedToken: { token: string };
  minutesToExpiration: number;
}

interface Answer {
  canEdit?: boolean;
  config: EmbedConfig;
}

/** Each answer has a new token. */
export function getEmbedConfig({ resourceType = "", resourceId = "" }: ResourceDetail): Promise<Answer> {
  return Request.get({
    url: `ebi/resource/${encodeURIComponent(resourceType)}/${encodeURIComponent(resourceId)}/config/`,
    accepts: (answer) => Boolean((answer as Partial<Answer> | null)?.config?.embedToken?.token),
  });
}
