/** Ends a request with an error status. The text, if any, is meant for the user. */
export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    text = "",
    /** What devices learn beside the text. */
    readonly details?: Record<string, string>,
  ) {
    super(text);
  }
}

/** A refusal on its way from a thread, where errors lose their class. */
export interface Refused {
  status: number;
  reason: string;
}

/** In a thread: what the work returns, or how it was refused. */
export function orRefused<Answer>(work: () => Answer): Answer | Refused {
  try {
    return work();
  } catch (error) {
    return refusedBy(error);
  }
}

/** Throws what is no refusal. */
export function refusedBy(error: unknown): Refused {
  if (!(error instanceof Refusal)) throw error;
  return { status: error.statusCode, reason: error.message };
}

/** On the server: what the thread has answered. Ends the request if that is a refusal. */
export function accepted<Answer>(answer: Answer | Refused): Answer {
  if (answer && typeof answer === "object" && "reason" in answer)
    throw new Refusal(answer.status, answer.reason);
  return answer as Answer;
}
