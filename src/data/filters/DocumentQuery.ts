/** Which of the server's documents are asked for. Its members are the parameters of the request. */
export interface DocumentQuery {
  /** The saved filter that it belongs to. */
  queryId: string | null;
  search: string;
  /**
   * Conditions on the documents of one template: "key:value", or "key:from--to" for dates and times, where either
   * side may be missing.
   */
  fieldValues: string[];
  /** The beginning of the first day, as an ISO 8601 time. */
  start: string | null;
  /** The beginning of the day after the last one. */
  end: string | null;
  limit: number | null;
  /** Only documents that somebody holds for editing. */
  locked: boolean;
  template: string[];
  owner: string[];
  /** Partners that the documents are shared with. */
  sync: string[];
  tag: string[];
  /** Tags that the documents must not have. */
  ntag: string[];
  formgroup: string[];
  /** These documents only. */
  form?: string[];
}
