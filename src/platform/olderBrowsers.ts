// What the oldest browsers that Vexo accepts lack of the language …
import "core-js/es/array/find-last";
import "core-js/es/array/find-last-index";
import "core-js/es/array/to-reversed";
import "core-js/es/array/to-sorted";
import "core-js/es/array/to-spliced";
import "core-js/es/array/with";
import "core-js/es/object/has-own";
// … and of the page's functions.
import "wicg-inert";

// A blob address is made only for its last 36 characters and revoked at once, because the page
// would otherwise hold the empty blob until it closes.
crypto.randomUUID ??= () => {
  const address = URL.createObjectURL(new Blob());
  URL.revokeObjectURL(address);
  return address.slice(-36) as ReturnType<Crypto["randomUUID"]>; // it ends with such an id
};

URL.canParse ??= (address, base) => {
  try {
    // The constructor throws for an address that it can't parse, so reaching `Boolean` already
    // means true.
    return Boolean(new URL(address, base));
  } catch {
    return false;
  }
};

AbortSignal.any ??= (signals) => {
  const stop = new AbortController();
  for (const signal of signals) {
    // The first signal to abort sets the reason. Passing `stop.signal` as the listeners' own
    // signal then takes them off the other signals, which may live much longer.
    if (signal.aborted) stop.abort(signal.reason);
    else signal.addEventListener("abort", () => stop.abort(signal.reason), { signal: stop.signal });
  }
  return stop.signal;
};

AbortSignal.timeout ??= (milliseconds) => {
  const stop = new AbortController();
  setTimeout(() => stop.abort(), milliseconds);
  return stop.signal;
};

AbortSignal.prototype.throwIfAborted ??= function (this: AbortSignal) {
  if (this.aborted) throw this.reason ?? new DOMException("This was called off.", "AbortError");
};
