/*
 * Shows tabs, regions that can be resized and a drawer. The tab pages come from one helper, and
 * the examples keep the active tab or the open state themselves, passing it down and getting
 * changes back through callbacks. The two regions live outside the components, so their state is
 * not lost when the section is drawn again.
 */
import { useState } from "react";
import { Button } from "../../../src/ui/buttons/Button";
import { Field } from "../../../src/ui/fields/Field";
import { Drawer } from "../../../src/ui/layouts/Drawer";
import { Region } from "../../../src/ui/layouts/Region";
import { Split } from "../../../src/ui/layouts/Split";
import { type TabPage, Tabs } from "../../../src/ui/layouts/Tabs";
import { Example } from "../Example";

/**
 * This region has a stateId and a lower limit of 80 for its size; the one for notes has neither.
 * Another region needs a stateId of its own, or the two would share one name.
 */
const list = new Region({ size: 160, min: 80, stateId: "controls-list" });
const notes = new Region({ size: 60 });

/**
 * The id serves as tab text and field label as well, so ids must differ within one set of tabs.
 * The rest is spread last and can therefore replace anything set before it.
 */
const page = (id: string, rest?: Partial<TabPage>): TabPage => ({
  id,
  text: id,
  content: (
    <div style={{ padding: 12 }}>
      <Field type="textfield" label={id} value="Keeps what is typed" width={260} />
    </div>
  ),
  ...rest,
});
const few = [
  page("General", { glyph: "gear" }),
  page("Access"),
  page("History", { disabled: true, tip: "Upload the document first" }),
  page("Hidden", { hidden: true }),
];
/**
 * Twenty-five long names, "Temperature 1" to "Temperature 25", to overfill the tab bar.
 */
const many = Array.from({ length: 25 }, (_, i) => page(`Temperature ${i + 1}`));

function TabsExample({ pages }: { pages: TabPage[] }) {
  // Starts on the first page, so the list must not be empty and its first page should be one that
  // can be shown. In the short list, the disabled and hidden pages come last.
  const [active, setActive] = useState(pages[0].id);
  return <Tabs label="Pages" pages={pages} active={active} onActivate={setActive} />;
}

/**
 * The drawer starts open, and the button beside it changes both the state and its own text.
 */
function DrawerExample() {
  const [open, setOpen] = useState(true);
  return (
    <>
      <div style={{ flex: 1, padding: 16 }}>
        <Button onClick={() => setOpen(!open)}>{open ? "Close" : "Open"}</Button>
      </div>
      <Drawer open={open} width={220} label="Task">
        <div style={{ padding: 16 }}>What the drawer holds keeps its width while it opens.</div>
      </Drawer>
    </>
  );
}

const Draw = () => (
  <>
    <Example title="Tabs" height={140}>
      <TabsExample pages={few} />
    </Example>
    <Example title="More tabs than fit" height={140}>
      <TabsExample pages={many} />
    </Example>
    <Example title="Regions that can be dragged and put away" height={220}>
      <Split
        side="left"
        region={list}
        label="list"
        collapsible
        panel={<div style={{ padding: 12 }}>List</div>}
      >
        <Split side="bottom" region={notes} label="notes" panel={<div style={{ padding: 12 }}>Notes</div>}>
          <div style={{ padding: 12 }}>Document</div>
        </Split>
      </Split>
    </Example>
    <Example title="Drawer" height={140}>
      <DrawerExample />
    </Example>
  </>
);

export default { title: "Layouts", order: 4, Draw };
