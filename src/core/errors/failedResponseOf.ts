const failures = ["HTTP_ERROR", "RESPONSE_ERROR"];

interface LayerFailure {
  status: number;
  statusText?: string;
  responseText?: string;
}

/** The failed answer in an error of the embedded layer's client; nothing for any other error. */
export function failedResponseOf(error: unknown): Required<LayerFailure> | undefined {
  if (!(error instanceof Error) || !failures.includes(error.name)) return undefined;
  const { status, statusText = "", responseText = "" } = error as Error & LayerFailure;
  return { status, statusText, responseText };
}
