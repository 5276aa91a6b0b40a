/*
 * Sends one upload through both `fetch` and `fetchFollowed` and compares status, content type and
 * text, so that callers can treat the two alike.
 */
import { expect, test } from "vitest";
import { fetchFollowed } from "./fetchFollowed";

test("a followed upload is answered like any other, says how far it is, and can be broken off", async () => {
  const request = { method: "POST", headers: new Headers({ accept: "text/html" }), body: new Blob(["film"]) };
  const shares: number[] = [];
  const answers = await Promise.all([
    fetch("/index.html", request),
    fetchFollowed("/index.html", request, (share) => shares.push(share)),
  ]);
  const [plain, followed] = await Promise.all(
    answers.map(async (answer) => [answer.status, answer.headers.get("content-type"), await answer.text()]),
  );
  expect(followed).toEqual(plain);
  expect(shares.at(-1)).toBe(1);
  // The signal is aborted beforehand, so the promise rejects before a request is even opened.
  await expect(fetchFollowed("/", { ...request, signal: AbortSignal.abort() }, () => {})).rejects.toThrow();
});
