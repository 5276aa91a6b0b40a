/*
 * Draws the controls of forms in titled examples. One object maps each title to the settings of
 * its controls; its values become the pages of a template, a form controller is set up with that
 * template, and a container of components is made from the same pages. Titles and pages are then
 * matched by position. The building happens in an effect after the first drawing, and its cleanup
 * takes everything down again.
 */
import { useEffect, useState } from "react";
import type { PageComponent } from "../../../src/base/templates/PageComponent";
import { Form } from "../../../src/data/documents/Form";
import { Template } from "../../../src/data/templates/Template";
import "../../../src/forms/controls";
import "../../../src/forms/controls/types";
import { buttonKinds } from "../../../src/forms/controls/buttons/buttonKinds";
import { FormController } from "../../../src/forms/runtime/FormController";
import { type Component, createStored } from "../../../src/ui/Component";
import { ComponentView } from "../../../src/ui/components/ComponentView";
import { Example } from "../Example";
import type { Section } from "../Section";

const jacket = new URL("../../../server/seed/pictures/jacket.svg", import.meta.url).href;
const marks = new URL("../../../server/seed/pictures/jacket-marks.svg", import.meta.url).href;
const zipper = new URL("../../../server/seed/pictures/zipper.mp4", import.meta.url).href;

const size = { width: 240, height: 180 };
const notes = [{ title: 1, value: "Catches", x: 0.4, y: 0.6, w: 80, h: 24 }];
/**
 * These buttons name the panel with the key "rows" as their destination, so they stand in the same
 * example as that panel. The list also filters them out of the last example, where they would have
 * no rows to work on.
 */
const forRows = ["addbutton", "movebutton", "removebutton"];

/**
 * The order of the entries counts, as entry 0 becomes page 0 and its key becomes the title above
 * that page.
 */
const examples: Record<string, PageComponent[]> = {
  "Photos: empty, filled, read-only": [
    { xtype: "photofield", key: "empty", ...size },
    { xtype: "photofield", key: "filled", src: jacket, ...size },
    { xtype: "photofield", key: "locked", src: jacket, readOnly: true, ...size },
  ],
  "Drawings: empty, with a count of notes, with their texts": [
    { xtype: "canvas", key: "blank", ...size },
    { xtype: "canvas", key: "counted", src: jacket, canvasSrc: marks, notes, ...size },
    {
      xtype: "canvas",
      key: "noted",
      src: jacket,
      canvasSrc: marks,
      notes,
      notesVisibilityMode: "front",
      ...size,
    },
  ],
  "Videos, and a picture that is a value": [
    { xtype: "video", key: "noVideo", ...size },
    { xtype: "video", key: "video", src: zipper, thumbSrc: jacket, ...size },
    { xtype: "vexo-image", imageMaxWidth: 200, imageMaxHeight: 200, height: 120, width: 120 },
  ],
  "Counters in rows, with buttons for the rows": [
    ...forRows.map((xtype) => ({ xtype, destination: "rows" })),
    {
      xtype: "dynamicpanel",
      key: "rows",
      rows: 3,
      width: 300,
      items: [
        {
          xtype: "container",
          layout: { type: "hbox", align: "middle", padding: "4" },
          items: [
            { xtype: "counter", prefix: "No. ", width: 60 },
            { xtype: "textfield", key: "name", ariaLabel: "Name", flex: 1 },
          ],
        },
      ],
    },
  ],
  "The other buttons of a page": Object.entries(buttonKinds)
    .filter(([xtype]) => !forRows.includes(xtype))
    .map(([xtype, { label }]) => ({ xtype, text: label })),
};

/** These controls leave storing to a form: they stand in one that is never saved. */
function FormControls() {
  const [pages, setPages] = useState<Component>();
  useEffect(() => {
    const template = new Template({
      pages: Object.values(examples).map((items) => ({ xtype: "page", items })),
    });
    template.updateProperties();
    const controller = new FormController();
    // Nothing waits for this promise, so the lines below don't depend on setup having settled. The
    // optional call on current allows for a controller that has nothing to start yet.
    void controller.setup("enabled", new Form(), template);
    const made = createStored("container", { items: template.pages });
    controller.current?.start();
    setPages(made);
    // Components and controller belong to this one run of the effect. The components are destroyed
    // first, while their controller is still there, and a new mount builds its own pair.
    return () => {
      made.destroy();
      controller.release();
    };
  }, []);

  // Until the effect has run, pages is undefined and the titles stand without controls. Afterwards
  // the fourth title, at = 3, gets the children of page 3: the row buttons and the panel with
  // three rows.
  return Object.keys(examples).map((title, at) => (
    <Example key={title} title={title}>
      {pages?.children[at].children.map((control) => (
        <ComponentView key={control.id} component={control} />
      ))}
    </Example>
  ));
}

export default { title: "Form Controls", order: 3, Draw: FormControls } satisfies Section;
