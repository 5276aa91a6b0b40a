/** Ends a request with an error status. The text, if any, is meant for the user. */
export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    text = "",
  ) {
    super(text);
  }
}
