import { action, observable } from "mobx";
import { clock, wait } from "../../base/dates/clock";
import { RequestError } from "../../base/transfer/http";
import { hash } from "../../base/values/ids";
import { isObject } from "../../base/values/isObject";
import { app } from "../../core/app";
import { Request } from "../../core/requests/Request";
import { untilAnswered } from "../../core/requests/untilAnswered";
import { Account } from "../../core/session/Account";
import { presentOwner } from "../../core/session/presentOwner";
import { Download } from "../../data/downloads/Download";
import { Downloads } from "../../data/downloads/Downloads";
import { icons } from "../../ui/icons";
import { saveFile } from "../../ui/saveFile";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { ExportJob } from "../screens";

export interface DownloadsInputs {
  jobs: readonly ExportJob[];
}

type JobAnswer = Partial<Pick<Download, "description" | "ready" | "link">>;

const POLL_INTERVAL = 3000;
const UNAUTHORIZED = 401;
/** The server is busy or restarting, and still has the job. */
const passingFailures = [408, 429, 502, 503, 504];

/** Orders files from the server, and polls until they are ready. The polling ends with the window. */
export class DownloadsController extends ViewController<DownloadsInputs> {
  @observable accessor isCollapsed = false;
  /** The hashes of orders that the server hasn't answered yet. */
  readonly ordered = observable.set<string>();
  readonly #polled = new Set<Download>();
  readonly #owner = presentOwner();

  constructor(inputs: DownloadsInputs, parent?: AnyController) {
    super(inputs, parent);
    app.on("userchange", (signedIn) => void (signedIn && this.#pollAll()), this.ended);
    this.#pollAll();
    this.#createAll();
  }

  @action
  override reopen(inputs: DownloadsInputs): void {
    super.reopen(inputs);
    this.isCollapsed = false;
    this.#pollAll();
    this.#createAll();
  }

  async createJob({ kind, body, icon, description }: ExportJob): Promise<void> {
    const requestHash = hash(`${kind}|${JSON.stringify(body)}`);
    const earlier = Downloads.findBy("requestHash", requestHash);
    if (this.ordered.has(requestHash) || (earlier && !earlier.ready))
      return UI.ghostMsg("Export is already in progress.");
    const owner = this.#owner;
    this.ordered.add(requestHash);
    const answer = await this.#order(kind, body).finally(() => this.ordered.delete(requestHash));
    const url = answer?.link?.url;
    if (
      !answer ||
      owner !== presentOwner() ||
      (url && Downloads.records.some(({ link }) => link?.url === url))
    )
      return;
    const job = new Download({
      ...answer,
      icon: `&#x${icons[icon].toString(16)}`,
      description: description || answer.description,
      requestHash,
      owner,
    });
    Downloads.add(job);
    if (earlier) Downloads.remove(earlier); // the documents may have changed since that file was made
    void this.#poll(job);
  }

  async #order(kind: string, body: unknown): Promise<JobAnswer | undefined> {
    if (!(await this.#isOwnerSignedIn())) return undefined;
    return Request.post<JobAnswer>({ url: `export/${kind}/`, jsonData: body, accepts: isJob });
  }

  download = async (job: Download): Promise<void> => {
    if (!(await this.#isOwnerSignedIn()) || !job.link || !isListed(job)) return;
    if (Date.parse(job.link.expiry) <= clock.now()) UI.ghostMsg("Link expired.");
    // Nobody tells the page whether the browser gets the file. So the job goes only when the server can be reached.
    else if (await this.attempt(() => this.#renew(job))) saveFile(job.link.url);
    else return;
    this.removeDownload(job);
  };

  removeDownload = (job: Download): void => {
    Downloads.remove(job);
    if (!Downloads.records.length) this.end();
  };

  toggleCollapsed = action(() => {
    this.isCollapsed = !this.isCollapsed;
  });

  /** Somebody else may have signed in: nothing is sent in their name. */
  async #isOwnerSignedIn(): Promise<boolean> {
    await Account.ensureLogin();
    return this.#owner === presentOwner();
  }

  /** What finds no line is ordered once the server is back. */
  #createAll(): void {
    for (const job of this.inputs.jobs) void untilAnswered(() => this.createJob(job), this.ended);
  }

  #pollAll(): void {
    for (const job of Downloads.records) void this.#poll(job);
  }

  async #poll(job: Download): Promise<void> {
    if (this.#polled.has(job)) return;
    this.#polled.add(job);
    const isAwaited = () => !this.ended.aborted && isListed(job) && !job.ready;
    while (isAwaited() && (await this.#ask(job))) await wait(POLL_INTERVAL);
    this.#polled.delete(job);
  }

  /** Returns whether asking again makes sense. Otherwise the job waits for the next opening or sign-in, or is gone. */
  async #ask(job: Download): Promise<boolean> {
    try {
      await Account.ifLoggedIn();
      if (this.#owner !== presentOwner() || !isListed(job)) return false;
      await this.#renew(job);
      return true;
    } catch (error) {
      return error instanceof RequestError && passingFailures.includes(error.status);
    }
  }

  /** Takes over how the server describes a job. One that it no longer has is gone here, too. */
  async #renew(job: Download): Promise<void> {
    try {
      const jsonData = job.toStored();
      const options = { url: "export/", jsonData, accepts: isJob, signal: this.ended };
      const answer = await Request.put<JobAnswer>(options);
      if (isListed(job)) job.setByName({ ...answer, id: job.id, description: job.description });
    } catch (error) {
      const status = error instanceof RequestError ? error.status : 0;
      if (status >= 400 && status !== UNAUTHORIZED && !passingFailures.includes(status))
        Downloads.remove(job);
      throw error;
    }
  }
}

function isListed(job: Download): boolean {
  return Downloads.indexOf(job) >= 0;
}

function isJob(body: unknown): boolean {
  return isObject(body) && "ready" in body;
}
