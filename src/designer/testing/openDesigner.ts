import { onTestFinished, vi } from "vitest";
import type { PageComponent } from "../../base/templates/PageComponent";
import { Template } from "../../data/templates/Template";
import { TemplateService } from "../../data/templates/TemplateService";
import { formController } from "../../forms/runtime/FormController";
import { RowLoad } from "../../ui/grid/drag/RowDrop";
import { UI } from "../../ui/UI";
import { DesignerController } from "../DesignerController";
import type { FormEditorNode } from "../page/FormEditorNode";
import type { FormEditorController } from "../structure/FormEditorController";

/** A page whose components have their key, or else their type, in their item id: "_a", "_label". */
export function pageOf(items: PageComponent[], settings: object = {}): PageComponent {
  const withId = (component: PageComponent): PageComponent => ({
    itemId: `_${component.key ?? component.xtype}`,
    ...component,
    ...(component.items && { items: component.items.map(withId) }),
    ...(Array.isArray(component.columns) && { columns: component.columns.map(withId) }),
  });
  return withId({ xtype: "page", caption: "One", layout: { type: "vbox" }, items, ...settings });
}

export function templateOf(pages: PageComponent[], parts: object = {}): Template {
  const template = new Template({ templateId: "t1", pages, ...parts });
  template.updateProperties();
  return template;
}

/** Notices are collected, and questions answered with yes, until the test has finished. */
export function listenToUser() {
  const notices = vi.spyOn(UI, "ghostMsg").mockReturnValue();
  const questions = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
  onTestFinished(() => void vi.restoreAllMocks());
  return { notices, questions };
}

/** A designer that isn't drawn, until the test has finished. */
export function openDesigner(pages: PageComponent[], parts: object = {}) {
  const user = listenToUser();
  const unlock = vi.spyOn(TemplateService, "unlock").mockResolvedValue();
  const template = templateOf(pages, parts);
  const designer = new DesignerController({ template });
  onTestFinished(async () => {
    designer.end();
    formController.release();
    await Promise.resolve();
  });
  const node = (itemId: string) => designer.tree.nodeOf(itemId)!;
  const select = (...itemIds: string[]) => designer.editor.select(itemIds.map(node));
  const items = (page = 0) => template.pages[page].items ?? [];
  return {
    ...user,
    unlock,
    template,
    designer,
    editor: designer.editor,
    properties: designer.properties,
    node,
    select,
    items,
  };
}

/** Drops a row of the toolbox, or a component of the page. */
export function drop(
  editor: FormEditorController,
  row: FormEditorNode,
  target?: FormEditorNode,
  position: "append" | "before" = "append",
) {
  editor.inspector.events.fire("beforedrop", {
    load: new RowLoad(editor.inspector as never, [row]),
    target,
    position,
  });
}

export function tool({ toolbox }: FormEditorController, xtype: string): FormEditorNode {
  return toolbox.rows.records.find((row) => row.xtype === xtype)!;
}

/** Edits a cell of the page tree, as if it had been typed. */
export function edit(
  { inspector }: FormEditorController,
  node: FormEditorNode,
  column: string,
  value: string,
): boolean {
  return inspector.editing.change(node, inspector.columns.find(column)!, value);
}
