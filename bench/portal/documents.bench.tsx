/*
 * Compares the portal's document list and its tiles with plain React versions of both, for 10,000
 * documents. The forms are loaded into the shared FormsRemote store first, since each controller
 * made by show draws from it, and a first showing counts the drawn items for the plain version to
 * match. Two comparisons open and close a whole view in each run. The other three keep one view of
 * each kind open and time small changes, with React, MobX and the layout all forced to finish
 * inside the measured time.
 */
import { runInAction } from "mobx";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { test } from "vitest";
import { FormsRemote } from "../../src/data/remoteForms/FormsRemote";
import { FormTiles } from "../../src/embedded/tiles/FormTiles";
import { RemoteFormsController } from "../../src/portal/remoteforms/RemoteFormsController";
import { Grid } from "../../src/ui/grid/view/Grid";
import { ViewController } from "../../src/ui/screens";
import { draw } from "../draw";
import "../../src/ui/theme/base.css";
import { observer } from "mobx-react-lite";
import { compare } from "../compare";
import { forms, PlainDocuments, plain } from "./PlainDocuments";

class Portal extends ViewController {}

const List = ({ browser }: { browser: RemoteFormsController }) => (
  <Grid grid={browser.list.grid} className="document-list" />
);
/**
 * As an observer it draws again when observable values that it reads here change, such as the
 * forms or the selected ones.
 */
const Tiles = observer(({ browser: { tiles } }: { browser: RemoteFormsController }) => (
  <FormTiles
    forms={tiles.forms}
    selectedForms={tiles.selectedForms}
    onFormTileClick={tiles.viewForm}
    onEllipsisButtonClick={tiles.showContextMenu}
    onSelectedFormsChange={tiles.onSelectedFormsChange}
  />
));

test.each([
  ["a list", List, ".grid-row"],
  ["tiles", Tiles, ".form-tile"],
])("10,000 documents as %s", async (name, View, item) => {
  await document.fonts.load("1rem FontAwesome", "\uf078");
  // Leaves nothing stored by the case before that could change how this one is drawn.
  localStorage.clear();
  // Kept as text, so that both sides pay for parsing it in each run, as they would with an answer
  // from the server.
  const json = JSON.stringify(forms);
  const show = () => {
    // Each showing gets a controller of its own, which has to be ended along with the view. The
    // array in close only puts two calls into one expression: the controller ends first, then the
    // view goes.
    const browser = new RemoteFormsController(new Portal(undefined));
    const close = open(<View browser={browser} />);
    return { browser, close: () => [browser.end(), close()] };
  };
  FormsRemote.loadData(forms);
  const first = show();
  await painted();
  const drawn = document.querySelectorAll(item).length;
  first.close();

  // The view is already open when this is called, because the argument is evaluated first. It
  // waits until the drawing is finished and then closes, so the time covers both.
  const shownAndClosed = async (close: () => unknown) => painted().then(close);
  await compare(`${name}: from the server's answer to ${drawn} drawn`, {
    "plain React": () =>
      shownAndClosed(
        open(<PlainDocuments asTiles={View === Tiles} forms={JSON.parse(json)} drawn={drawn} />),
      ),
    portal: () => {
      // Empties the store first, so that a run does not merely reload the records of the run
      // before.
      FormsRemote.reset();
      FormsRemote.loadData(JSON.parse(json));
      return shownAndClosed(show().close);
    },
  });
  await compare(`${name}: show, as on the way back from an open document`, {
    "plain React": () =>
      shownAndClosed(open(<PlainDocuments asTiles={View === Tiles} forms={forms} drawn={drawn} />)),
    portal: () => shownAndClosed(show().close),
  });

  const { browser, close } = show();
  const closePlain = open(<PlainDocuments asTiles={View === Tiles} forms={forms} drawn={drawn} />);
  const { selection } = browser.list;
  const [form] = FormsRemote.records;
  // Counts across both sides and all runs, so that no title is given twice and each change is a
  // real one.
  let turn = 0;
  /** Ten times: once is too quick for the browser's clock. */
  const change = (work: () => unknown) => () => {
    for (let time = 0; time < 10; time++) {
      // The order matters: runInAction lets MobX react once, after the whole change, flushSync
      // makes React draw before it returns, and reading offsetHeight makes the browser lay out the
      // result. Without them the work could be put off until after the clock has stopped.
      flushSync(() => runInAction(work));
      void document.body.offsetHeight;
    }
  };
  await compare(`${name}: tick one, ten times`, {
    "plain React": change(() => plain.tick((ticked) => new Set(ticked.size ? [] : [form.formId]))),
    portal: change(() => selection.toggle(form)),
  });
  // Starting from none, the first turn ticks all 10,000 and the next one clears them. A single
  // tick counts as not all, so it leads to all as well.
  await compare(`${name}: tick all, or none, ten times`, {
    "plain React": change(() =>
      plain.tick((ticked) => new Set(ticked.size > 1 ? [] : forms.map(({ formId }) => formId))),
    ),
    portal: change(() => browser.list.checkAll()),
  });
  await compare(`${name}: change one, ten times`, {
    "plain React": change(() =>
      plain.show(([head, ...others]) => [{ ...head, title: `Changed ${turn++}` }, ...others]),
    ),
    portal: change(() => form.load({ title: `Changed ${turn++}` })),
  });
  close();
  closePlain();
});

/** Returns the function that takes it away again. */
function open(content: ReactNode): () => void {
  return draw(content, "position: fixed; inset: 0; width: 1200px; height: 650px").close;
}

/** Waits for what React has put off, and for the layout. Not for the next frame: that would hide the difference. */
async function painted(): Promise<unknown> {
  // A message arrives as a task of its own, after the pending microtasks, and without the minimum
  // delay that browsers add to nested timeouts.
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(undefined);
  });
  return document.body.offsetHeight;
}
