/*
 * Times the designer at work on a large page, the filtering of properties, and the translation
 * grid, each against a simpler way to handle the same data. Controllers and drawn views are made
 * once where a single step is measured, and inside the work where opening is measured. Counters
 * shared by the works make each run change something. The translation test also replaces the
 * clock, so that saving after a pause in typing happens when the test asks for it.
 */
import { flushSync } from "react-dom";
import { test } from "vitest";
import { page as browser } from "vitest/browser";
import { ManualClock, setClock } from "../../src/base/dates/clock";
import { Collection } from "../../src/base/records/Collection";
import { undeclaredField } from "../../src/base/records/Entity";
import { copyDeep } from "../../src/base/values/copyDeep";
import { Languages } from "../../src/data/languages/Languages";
import Designer from "../../src/designer/Designer";
import { DesignerController } from "../../src/designer/DesignerController";
import { TranslationsController } from "../../src/designer/editors/translations/TranslationsController";
import { TranslationRow } from "../../src/designer/editors/translations/translationRows";
import { NodeSelector } from "../../src/designer/filter/NodeSelector";
import { PageTree } from "../../src/designer/page/PageTree";
import { formController } from "../../src/forms/runtime/FormController";
import { GridModel } from "../../src/ui/grid/GridModel";
import { Grid } from "../../src/ui/grid/view/Grid";
import { compare } from "../compare";
import { draw, drawNow, typeInto } from "../draw";
import { drawComponent, makeTemplate, openForm } from "../forms/openForm";

const screen = { width: 1280, height: 800 };

/**
 * The page letter goes into every key, so fields of different pages don't clash. The fields stand
 * 40 apart, at 10, 50, 90 and so on, and cycle through three types.
 */
function fields(count: number, page: string) {
  return Array.from({ length: count }, (_, at) => ({
    xtype: ["textfield", "numberfield", "combo"][at % 3],
    itemId: `_${page}${at}`,
    key: `${page}${at}`,
    fieldLabel: `Field ${at}`,
    y: 10 + at * 40,
  }));
}

/** Does something, and lays out what follows from it. */
function laidOut(work: () => unknown): () => void {
  return () => drawNow(work);
}

test("design a page of 300 components in a template of 1,000", async () => {
  await browser.viewport(screen.width, screen.height);
  const template = makeTemplate([fields(300, "a"), fields(350, "b"), fields(350, "c")]);
  template.set({ phantom: true }); // no lock to give back
  template.pages[0].layout = { type: "absolute" };
  // Holds just the page of 300 components, so the baseline doesn't open the other 700.
  const alone = makeTemplate([]);
  alone.set({ pages: [template.pages[0]] });
  const designer = new DesignerController({ template });
  const drawn = draw(
    <div style={screen}>
      <Designer.Draw controller={designer} />
    </div>,
  );

  // Three works raise it in each round, so the selection gets 1, 4, 7, 10 and so on. Its remainder
  // by ten then picks the components 1, 4, 7, 0, never the same one twice in a row, and labels and
  // positions are new each time.
  let turn = 0;
  const component = (at: number) => designer.canvas.activePage!.children[at];
  const keys = { ctrlKey: false, metaKey: false };
  await compare("Design a page of 300 components in a template of 1,000", {
    "the page drawn once by the form runtime": () => {
      // Opens and closes the form within the work, so each run draws the page from nothing.
      const form = openForm(alone);
      drawComponent(form.pages.children[0]).close();
      form.close();
    },
    "select a component": laidOut(() => designer.selectNode(component(++turn % 10))),
    "change a property": laidOut(() => designer.properties.setProperty("fieldLabel", `Label ${++turn}`)),
    "a step of a drag": laidOut(() => component(0).set({ x: ++turn })),
    "the end of a drag": laidOut(() =>
      designer.onDrag(component(0), { x: 20, y: 10 }, { x: 10, y: 10 }, keys),
    ),
  });
  // The view goes before the controller that it draws.
  drawn.close();
  designer.end();
  formController.release();
});

test("filter the properties of 1,000 components", async () => {
  const template = makeTemplate([fields(1000, "a")]);
  const tree = new PageTree(template);
  // Has to run before the nodes are read, since it builds the tree from the page.
  tree.deserializeTree(template.pages[0]);
  const nodes = tree.root.children;
  // The second work makes 1,000 calls with one node each, the third a single call with all nodes.
  await compare("Filter the properties of 1,000 components", {
    "a deep copy of them": () => nodes.map(({ configs }) => copyDeep(configs)),
    "one by one, to be stored": () =>
      nodes.map((node) => NodeSelector.filterConfigs([node], template, { serialize: true })),
    "all selected at once": () => NodeSelector.filterConfigs(nodes, template),
  });
});

test("translate 3,000 texts into 17 languages", async () => {
  // Time stands still until the test advances it, so work that waits for a pause stays out of the
  // runs that measure typing alone.
  const clock = new ManualClock();
  setClock(clock);
  const texts = fields(3000, "a");
  const codes = Languages.records.map(({ code }) => code);
  const entriesOf = (code: string) =>
    texts.map(({ key }) => ({ k: key, tr: { fieldLabel: `${code} ${key}` } }));
  const template = makeTemplate([texts], {
    translations: Object.fromEntries(codes.map((code) => [code, entriesOf(code)])),
  });
  // One row per text, with a column for each language after `path` and `name`. The baseline takes
  // its columns from these names in this order, so its third column is the first language.
  const cells = texts.map(({ key }) => ({
    path: key,
    name: key,
    ...Object.fromEntries(codes.map((code) => [`tr-${code}`, `${code} ${key}`])),
  }));

  const plainGrid = () => {
    const source = new Collection(TranslationRow);
    source.insert(
      0,
      cells.map((row) => new TranslationRow(row)),
    );
    const columnOf = (name: string) => ({
      dataIndex: undeclaredField<TranslationRow>(name),
      width: 200,
      editor: { xtype: "textfield" } as const,
    });
    return new GridModel({ source, columns: Object.keys(cells[0]).map(columnOf) });
  };
  const editorGrid = () => new TranslationsController({ template }).grid;
  const show = (grid: GridModel<TranslationRow>) => ({
    grid,
    ...draw(
      <div style={screen}>
        <Grid grid={grid} />
      </div>,
    ),
  });
  await compare("Open 3,000 texts in 17 languages", {
    "the grid alone": () => show(plainGrid()).close(),
    Vexo: () => show(editorGrid()).close(),
  });

  let turn = 0;
  // Types into the third column of the third row. The flush puts the editor into the page before
  // its input is used, and completing is laid out as part of the work.
  const typeCell = ({ grid, inputs }: ReturnType<typeof show>) => {
    flushSync(() => grid.editing.start(grid.rows.records[2], grid.columns.shown[2]));
    typeInto(inputs[0], `Text ${++turn}`);
    laidOut(() => grid.editing.complete())();
  };
  const [plain, editor] = [show(plainGrid()), show(editorGrid())];
  await compare("Type into one of 51,000 cells", {
    "the grid alone": () => typeCell(plain),
    Vexo: () => typeCell(editor),
    "Vexo, and store all when typing pauses": () => {
      // The text is typed first; advancing the clock by 300 then runs the saving that waits for a
      // pause.
      typeCell(editor);
      return clock.advance(300);
    },
  });
  // Proves that the last text reached the template. Three works type once in each of 21 rounds, so
  // the text must be Text 63, and the work that stores is the last one to run.
  if (template.translations.bn[2].tr.fieldLabel !== `Text ${turn}`)
    throw new Error("The text wasn't stored.");
  plain.close();
  editor.close();
  setClock();
});
