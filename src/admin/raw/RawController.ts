import { action, actionBound, observable, observableRef } from "mobx";
import { clock } from "../../base/dates/clock";
import { reportFailure } from "../../base/events/reportFailure";
import { failure, type RequestOptions } from "../../base/transfer/http";
import { applyChange, changedSince } from "../../base/values/applyChange";
import { Request } from "../../core/requests/Request";
import { Template } from "../../data/templates/Template";
import { TemplateService } from "../../data/templates/TemplateService";
import type { RawEndpoint } from "../../data/tenants/RawEndpoint";
import { type AnyController, EditController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { amendItems, indented, readJson, unheldNumber } from "./jsonText";
import { isItemList, RawList } from "./RawList";

export interface RawInputs {
  /** Without one, the settings are the account's. */
  entity?: Template;
  endpoints: readonly RawEndpoint[];
}

/** Administrators read and write settings that have no window of their own, as JSON. */
export class RawController extends EditController<RawInputs> {
  @observableRef accessor endpoint: RawEndpoint | undefined;
  /** Missing as long as nothing is loaded. */
  @observable accessor text: string | undefined;
  @observable accessor isDirtyPayload = false;
  #list: RawList | undefined;
  /** The settings as the user has seen them before changing them. */
  #shown: unknown;
  /** What was sent since. The server may have it, although no answer says so. */
  #sent: unknown[] = [];

  constructor(inputs: RawInputs, parent?: AnyController) {
    super(inputs, parent);
    const { entity, endpoints } = inputs;
    if (entity && !(entity instanceof Template)) throw new Error("Unsupported entity.");
    if (entity?.phantom) {
      UI.ghostMsg("Upload first.");
      clock.setTimeout(() => this.end(), 10);
    } else if (endpoints.length === 1) void this.choose(endpoints[0].path);
  }

  get title(): string {
    const { entity } = this.inputs;
    return entity ? `Raw JSON Settings for template "${entity.name}"` : "Raw JSON Settings";
  }

  /** Without a loaded list, there is nothing to compare an edited one with. */
  get maySave(): boolean {
    return this.isDirtyPayload && !this.isBusy && (!this.endpoint?.idProperty || this.#list !== undefined);
  }

  override hasUnsaved(): boolean {
    return this.isDirtyPayload;
  }

  @actionBound
  async choose(path: string): Promise<void> {
    if (path === this.endpoint?.path || !(await this.mayClose())) return;
    this.endpoint = this.inputs.endpoints.find((endpoint) => endpoint.path === path);
    await this.#load();
  }

  @actionBound
  edit(text: string): void {
    this.text = text;
    this.isDirtyPayload = true;
  }

  reload = async () => {
    if (await this.mayClose()) await this.#load();
  };

  save = async () => {
    const { endpoint, text = "" } = this;
    if (!endpoint || !this.maySave) return;
    const send = this.#list
      ? this.#sendingItems(endpoint, this.#list, text)
      : this.#sendingWhole(endpoint, text);
    if (!send) return UI.ghostMsg("Invalid JSON.");
    const number = readJson(text) === undefined ? undefined : unheldNumber(text);
    if (number) return UI.ghostMsg(`${number} has too many digits for a number. Write it in quotes.`);
    if (!(await this.attempt(async () => this.#show(await send()), this.savingText))) return;
    UI.ghostMsg("Saved.");
    // The device's copy of the template holds these settings, too.
    if (this.inputs.entity) TemplateService.sync().catch(reportFailure);
  };

  async #load(): Promise<void> {
    const { endpoint } = this;
    this.#show(undefined);
    if (!endpoint) return;
    await this.attempt(async () => {
      const text = await this.#fetch(endpoint);
      if (endpoint === this.endpoint) this.#show(text);
    });
  }

  #sendingWhole(endpoint: RawEndpoint, text: string): Sending | undefined {
    const jsonData = readJson(text, { trimsTexts: true });
    if (jsonData === undefined && /^\s*[[{]/.test(text)) return undefined;
    const url = this.#urlOf(endpoint);
    if (jsonData === undefined) return () => exchange({ method: "PUT", url, rawData: text });
    return async () => {
      const present = readJson(await exchange({ url }));
      const merged = changedAgain(present, [this.#shown, ...this.#sent], jsonData);
      this.#sent.push(jsonData);
      return exchange({ method: "PUT", url, jsonData: merged });
    };
  }

  async #fetch(endpoint: RawEndpoint): Promise<string> {
    const text = await exchange({ url: this.#urlOf(endpoint) });
    const { path, idProperty } = endpoint;
    const items = readJson(text);
    if (endpoint === this.endpoint)
      this.#list = idProperty && isItemList(items) ? new RawList(path, idProperty, items) : undefined;
    return text;
  }

  #sendingItems(endpoint: RawEndpoint, list: RawList, text: string): Sending | undefined {
    const edited = readJson(text, { trimsTexts: true });
    if (!list.accepts(edited)) return undefined;
    return async () => {
      const { created, failures } = await list.save(edited);
      if (!failures.length) return this.#fetch(endpoint).catch(() => indented(list.items));
      this.edit(amendItems(text, created));
      throw failures[0];
    };
  }

  @action
  #show(text: string | undefined): void {
    this.text = text;
    this.#shown = readJson(text ?? "");
    this.#sent = [];
    this.isDirtyPayload = false;
  }

  #urlOf({ path }: RawEndpoint): string {
    return path.replace("{id}", encodeURIComponent(this.inputs.entity?.templateId ?? ""));
  }
}

/** Saves, and returns the text of what the server holds then. */
type Sending = () => Promise<string>;

/** The settings as they are now, with what the user has changed of those that were shown, and sent since. */
function changedAgain(present: unknown, [shown, ...sent]: unknown[], edited: unknown): unknown {
  return applyChange(present, changedSince(shown, sent, edited), edited);
}

/** The answer, indented when it is JSON. Settings can be any text, but a web page comes from the network. */
async function exchange(options: RequestOptions): Promise<string> {
  const answer = await Request.raw(options);
  const text = answer.responseText;
  const value = readJson(text);
  if (value !== undefined) return indented(value);
  const isWebPage = answer.contentType.includes("html") || /^\s*<(!doctype|html)/i.test(text);
  const isUnconfirmed = options.jsonData !== undefined || (options.rawData && !text);
  if (isWebPage || isUnconfirmed) throw failure(answer, options);
  return text;
}
