import { clock, type Timer } from "../../base/dates/clock";
import { Collection } from "../../base/records/Collection";
import { LocalStorage } from "../../base/records/LocalStorage";
import { sendPlain } from "../../base/transfer/http";
import { Config } from "../settings/Config";
import { ClientError } from "./ClientError";

const UPLOAD_EVERY = 300_000;
const SENT_AT_ONCE = 10;

/** The failures that this device has yet to tell the server. They outlive the page. */
class ErrorLog {
  readonly records = new Collection(ClientError, {
    id: "Errors",
    storage: new LocalStorage<ClientError>("Errors", { quiet: true }),
    writesAtOnce: true,
  });
  #timer: Timer | undefined;

  /** Sends what earlier pages have left. */
  async start(): Promise<void> {
    await this.records.load({ add: true });
    await this.send();
  }

  /** Keeps a record, unless an equal one is waiting already: a failure that repeats itself fills the log once. */
  add(error: ClientError): void {
    const content = contentOf(error);
    if (this.records.records.some((held) => contentOf(held) === content)) return;
    this.records.add(error);
    this.submit();
  }

  /** Has the log sent in a while. */
  submit(): void {
    this.#timer ??= clock.setTimeout(() => {
      this.#timer = undefined;
      void this.send();
    }, UPLOAD_EVERY);
  }

  /** Sends the oldest records. It passes the request hooks by: a failed upload must not end up in the log. */
  async send(): Promise<void> {
    const sent = this.records.records.slice(0, SENT_AT_ONCE);
    if (!sent.length) return;
    const { status, contentType } = await sendPlain({
      url: `${Config.apiUrl}error`,
      method: "POST",
      jsonData: sent.map((error) => error.toStored()),
    });
    if (status === 200 && !contentType.includes("html")) this.records.remove(sent);
    this.submit();
  }
}

/** The client error log. */
export const Errors = new ErrorLog();

/** What makes two records equal. The log itself takes storage, so its size must not count. */
function contentOf(error: ClientError): string {
  const { id, timestamp, localStorageSize, ...content } = error.toStored();
  return JSON.stringify(content);
}
