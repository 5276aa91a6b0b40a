/** Settings on the server that have no window of their own, and are edited as JSON. */
export interface RawEndpoint {
  name: string;
  tip?: string;
  /** Under the API's address. "{id}" stands for the id of the template, or of a list's item. */
  path: string;
  /** The settings are a list whose items are saved one by one, each known by this property. */
  idProperty?: string;
  /** Shown as help: a text as it is, anything else as JSON. */
  sample?: unknown;
}
