import { Container, type Item } from "../../ui/components/Container";
import { LoadMask } from "../../ui/windows/LoadMask";
import type { OpenForm } from "./OpenForm";

/** The pages of a form, with everything on them. Whatever stands there finds its form by them. */
export class FormPages extends Container {
  /** Lies over the pages only. What the bar above them does waits for files that are being stored. */
  readonly mask = new LoadMask();
  readonly #form: OpenForm | undefined;

  constructor(form: OpenForm | undefined, pages: readonly Item[]) {
    super("container", { itemId: "Form", items: pages });
    this.#form = form;
    if (form) form.pages = this;
    this.init();
  }

  override get form(): OpenForm | undefined {
    return this.#form;
  }
}
