import { reportFailure } from "../../base/events/reportFailure";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";

type Place = Pick<Template, "templateId" | "group" | "index">;

interface TemplateMove {
  template: Template;
  target: Template;
  position: "before" | "after";
}

/** The order of the templates. One request at a time carries it to the server, and the last order always goes out. */
class TemplateOrder {
  #waiting: readonly Place[] | undefined;
  /** Templates that have changed their group since the server got an order. Others may have regrouped the rest. */
  #regrouped: ReadonlySet<string | undefined> = new Set();
  #isSending = false;

  /** Puts a template beside another one, into its group, and numbers all that are listed anew, as one change. */
  async move(listed: readonly Template[], { template, target, position }: TemplateMove): Promise<void> {
    const order = listed.filter((other) => other !== template);
    order.splice(order.indexOf(target) + (position === "after" ? 1 : 0), 0, template);
    Templates.batch(() => {
      template.set({ group: target.groupDefault });
      for (const [index, each] of order.entries()) if (each.index !== index) each.set({ index });
    });
    if (template.phantom) return;
    this.#regrouped = new Set([...this.#regrouped, template.templateId]);
    this.#waiting = order
      .filter(({ templateId }) => templateId)
      .map(({ templateId, group, index }) => ({ templateId, group, index }));
    await this.#send().catch(reportFailure);
  }

  /** After a refused sign-in nothing is lost: the next order holds this one, too. */
  async #send(): Promise<void> {
    if (this.#isSending) return;
    this.#isSending = true;
    try {
      while (this.#waiting) {
        await Account.ensureLogin();
        const regrouped = this.#regrouped;
        const jsonData = this.#waiting.map((place) =>
          regrouped.has(place.templateId) ? place : { ...place, changedFrom: { index: null } },
        );
        this.#waiting = undefined;
        this.#regrouped = new Set();
        await Request.send("PUT", { url: "template/sort/", jsonData }).catch((error) => {
          this.#regrouped = new Set([...regrouped, ...this.#regrouped]);
          reportFailure(error);
        });
      }
    } finally {
      this.#isSending = false;
    }
  }
}

/** Shared by all portals: a request can outlive the one that sent it. */
export const templateOrder = new TemplateOrder();
