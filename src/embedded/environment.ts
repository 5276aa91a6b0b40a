import { deployment } from "../core/settings/deployment";

/** What the layer knows of where it runs. */
export interface Environment {
  /** Base address of the server. */
  API_URL: string;
  NODE_ENV: string;
}

export const environment: Environment = {
  API_URL: deployment.apiUrl,
  NODE_ENV: import.meta.env?.MODE ?? "test",
};
