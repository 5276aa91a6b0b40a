import { pagesOf } from "../../src/base/templates/formerSettings";
import type { PageComponent } from "../../src/base/templates/PageComponent";
import { Form } from "../../src/data/documents/Form";
import { Template } from "../../src/data/templates/Template";
import { draw } from "../draw";
import "../../src/forms/controls";
import "../../src/forms/controls/types";
import { FormController } from "../../src/forms/runtime/FormController";
import { FormPages } from "../../src/forms/runtime/FormPages";
import type { Component } from "../../src/ui/Component";
import { ComponentView } from "../../src/ui/components/ComponentView";

/** A template as it lies on the device: with its data schema. */
export function makeTemplate(pages: readonly PageComponent[][], settings: object = {}): Template {
  const template = new Template({
    pages: pages.map((items, at) => ({ xtype: "page", itemId: `_page${at}`, layout: "vbox", items })),
    ...settings,
  });
  template.updateProperties();
  return template;
}

/** Opens a document, with its pages as components. Nothing is drawn. */
export function openForm(template: Template, data: Readonly<Record<string, unknown>> = {}) {
  const document = new Form({ data: Object.entries(data).map(([k, v]) => ({ k, v })) });
  const controller = new FormController();
  void controller.setup("enabled", document, template);
  const form = controller.current!;
  const pages = new FormPages(form, pagesOf(document, template, "en"));
  form.start();
  return {
    controller,
    document,
    form,
    pages,
    find: <C extends Component>(key: string) => form.fields.getField(key) as C,
    close() {
      pages.destroy();
      controller.release();
    },
  };
}

export function drawComponent(component: Component) {
  return draw(<ComponentView component={component} />);
}

/** Draws a form's page in a view as large as a laptop's, in which it scrolls. */
export function drawPage(page: Component) {
  return draw(
    <div style={{ width: 1000, height: 700 }}>
      <ComponentView component={page} />
    </div>,
  );
}
