interface Details {
  status: number;
  statusText?: string;
  url?: string;
  /** The answer's body. */
  context?: string;
  /** The text for users. */
  responseText?: string;
  cause?: unknown;
}

/** A request that failed: the server refused it ("HTTP_ERROR"), or there was no usable answer, with status 0. */
export class ApiError extends Error implements Details {
  readonly status: number;
  readonly statusText?: string;
  readonly url?: string;
  readonly context?: string;
  readonly responseText?: string;
  readonly msg?: string;

  constructor(
    override readonly name: "HTTP_ERROR" | "RESPONSE_ERROR",
    message: string,
    details: Details,
  ) {
    super(message, { cause: details.cause });
    this.status = details.status;
    this.statusText = details.statusText;
    this.url = details.url;
    this.context = details.context;
    this.responseText = details.responseText;
    this.msg = details.responseText;
  }
}
