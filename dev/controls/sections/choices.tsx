/*
 * Shows the fields that choose from given items: several at once, from a tree, by colour or with
 * long texts. Their values are fixed in the markup and not bound to a record, so nothing outside
 * the fields keeps a change.
 */
import { Field } from "../../../src/ui/fields/Field";
import { FieldExample } from "../Example";
import type { Section } from "../Section";

/**
 * `t` is the text that is shown and `v` the value behind it. Fields with `valueField="v"` are
 * given "red", those without it the text "Red".
 */
const colours = ["Red", "Green", "Blue", "Yellow"].map((t) => ({ t, v: t.toLowerCase() }));
/**
 * Each flag is a bit of its own: 1, 2, 4 and 8. The field's value 5 is 1 + 4, so "Read" and
 * "Delete" are set.
 */
const flags = ["Read", "Write", "Delete", "Share"].map((t, index) => ({ t, v: 2 ** index }));
/**
 * Nested to different depths on purpose: "France" lies one level down, the chosen "Switzerland"
 * two, below "Europe" and "Alps".
 */
const places = [
  { t: "Europe", items: [{ t: "France" }, { t: "Alps", items: [{ t: "Austria" }, { t: "Switzerland" }] }] },
  { t: "Asia", items: [{ t: "Japan" }, { t: "Vietnam" }] },
];
/**
 * The first text has a line break, and being the chosen value it shows how the closed field deals
 * with two lines.
 */
const long = [
  { t: "Packed in cartons of twelve,\nwith a label on two sides" },
  { t: "Loose on pallets, wrapped in foil" },
];

function Choices() {
  return (
    <>
      <FieldExample title="Several values">
        <Field
          type="vexo-tagfield"
          label="Tags"
          items={colours}
          valueField="v"
          value={["red", "blue"]}
          width={280}
        />
        <Field
          type="vexo-tagfield"
          label="Read-only"
          items={colours}
          valueField="v"
          value={["red"]}
          readOnly
        />
        <Field type="vexo-multiselect" label="Without a summary" items={colours} emptyText="Colours" />
        <Field
          type="vexo-multiselect"
          label="Names"
          items={colours}
          value={["Red", "Blue"]}
          summary="count"
        />
        <Field type="vexo-enumfield" label="Flags" items={flags} valueField="v" value={5} width={280} />
      </FieldExample>
      <FieldExample title="Trees">
        <Field type="vexo-treecombo" label="Place" items={places} value="Switzerland" />
        <Field type="vexo-treetagfield" label="Places" items={places} value={["France"]} width={280} />
      </FieldExample>
      <FieldExample title="Colour, slider and info">
        <Field type="vexo-colorfield" label="Colour" value="#365AE7" width={180} />
        <Field type="touchslider" label="Amount" value={7} maxValue={10} width={280} />
        <Field type="infofield" value="Says more about the field beside it" />
      </FieldExample>
      <FieldExample title="Long texts">
        <Field type="multilinecombo" label="Packing" items={long} value={long[0].t} width={260} />
      </FieldExample>
    </>
  );
}

export default { title: "Choices", order: 2, Draw: Choices } satisfies Section;
