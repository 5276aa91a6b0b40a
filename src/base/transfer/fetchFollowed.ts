/** Like `fetch`, which can't tell how much of the body has left the device so far, from 0 to 1. */
export async function fetchFollowed(
  address: string,
  { method = "GET", headers, body, credentials, signal }: RequestInit & { headers: Headers; body: Blob },
  moved: (share: number) => void,
): Promise<Response> {
  // A signal that is already aborted fires no further event, so the listener below would miss it
  // and the body would be sent.
  signal?.throwIfAborted();
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, address);
    request.responseType = "arraybuffer";
    request.withCredentials = credentials === "include";
    for (const [name, value] of headers) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => moved(loaded / total);
    request.onload = () => resolve(responseOf(request));
    // Both end as a `TypeError`, so a caller can't tell a cancellation from a lost line by the
    // error alone.
    request.onerror = request.onabort = () => reject(new TypeError("Failed to fetch"));
    signal?.addEventListener("abort", () => request.abort());
    request.send(body);
  });
}

function responseOf(request: XMLHttpRequest): Response {
  const { status, statusText, response } = request;
  const lines = request.getAllResponseHeaders().trim().split("\r\n");
  // The group keeps the rest of the line whole: "a: b: c" splits into "a", "b: c" and "", and the
  // slice drops the last.
  const headers = lines.map((line) => line.split(/: (.*)/).slice(0, 2) as [string, string]);
  // The `Response` constructor throws when one of these statuses comes with a body, even an empty
  // buffer.
  const mayHaveBody = ![204, 205, 304].includes(status);
  return new Response(mayHaveBody ? response : null, { status, statusText, headers });
}
