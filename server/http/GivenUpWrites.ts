import type { FastifyRequest } from "fastify";

/** So many are remembered: a request is held up on the line for minutes at most. */
const MOST = 10_000;
const ID = /^\w{12}$/;

/**
 * The writes for which their pages have stopped waiting, as later requests say. One that comes after that is left out: its
 * sender has gone on, and it would undo what was stored since.
 */
export class GivenUpWrites {
  readonly #ids = new Set<string>();

  note({ headers }: FastifyRequest): void {
    for (const id of String(headers["x-given-up"] ?? "").split(",")) if (ID.test(id)) this.#ids.add(id);
    for (const id of this.#ids) {
      if (this.#ids.size <= MOST) return;
      this.#ids.delete(id);
    }
  }

  has({ headers }: FastifyRequest): boolean {
    return this.#ids.has(String(headers["x-write-id"]));
  }
}
