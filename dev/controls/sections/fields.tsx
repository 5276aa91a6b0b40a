/*
 * Shows the input fields by kind: text, numbers and dates, lists, boxes, special states and labels
 * on the left. Some are bound to one shared `Person` and others get a fixed value, so both ways of
 * feeding a field can be tried. The import of `FractionField` names nothing, as it's there for its
 * effect: it makes that type known to `Field`.
 */
import { observable } from "mobx";
import { Field } from "../../../src/ui/fields/Field";
import "../../../src/ui/fields/FractionField";
import { FieldExample } from "../Example";
import type { Section } from "../Section";

/**
 * The values behind the bound fields. They are observable, so a field can follow a change that
 * comes from elsewhere. `bind` names the object and the property as text, so a property renamed
 * here has to be renamed there too.
 */
class Person {
  @observable accessor name = "Ann Miller";
  /**
   * Starts empty although its field doesn't allow blanks, which shows a required field before
   * anything is typed.
   */
  @observable accessor email = "";
  @observable accessor notes = "It grows with its text,\nline by line.";
  @observable accessor amount = 1234.5;
  /**
   * Months count from 0, so this is 5 March 2026.
   */
  @observable accessor day = new Date(2026, 2, 5);
  @observable accessor time = "09:30";
  /**
   * The `v` of a country and not its text: the combo finds "Switzerland" through `valueField`.
   */
  @observable accessor country = "CH";
  @observable accessor agrees = true;
  /**
   * Matches the `inputValue` of "Medium" in `sizes`.
   */
  @observable accessor size = "m";
}

/**
 * Made once for the module, so what is typed stays when another section is opened, until the page
 * is loaded again.
 */
const person = new Person();
const countries = [
  { t: "Austria", v: "AT" },
  { t: "France", v: "FR" },
  { t: "Germany", v: "DE" },
  { t: "Italy", v: "IT" },
  { t: "Switzerland", v: "CH" },
];
/**
 * Enough items to show whether a list stays quick while it's searched, and used again for the one
 * that goes page by page.
 */
const thousands = Array.from({ length: 10_000 }, (_, index) => ({ t: `Article ${index + 1}` }));
const sizes = [
  { boxLabel: "Small", inputValue: "s" },
  { boxLabel: "Medium", inputValue: "m" },
  { boxLabel: "Large", inputValue: "l" },
];
/**
 * Holds simple formatting and also an image that can't load and has a script for that case, so the
 * display field shows which of it takes effect.
 */
const MARKUP = 'Plain <b>formatting</b> <span style="color: #db2835">only</span><img src=x onerror=alert(1)>';

function Fields() {
  return (
    <>
      <FieldExample title="Text">
        <Field type="textfield" label="Name" bind={[person, "name"]} tooltip="First and last name" />
        <Field type="textfield" label="E-mail" bind={[person, "email"]} vtype="email" allowBlank={false} />
        <Field type="searchfield" label="Search" emptyText="Title or number" />
        <Field type="textfield" label="Password" inputType="password" value="secret" />
        <Field type="textarea" label="Notes" bind={[person, "notes"]} width={260} />
        <Field type="vexo-hintfield" label="With hints" items={countries} emptyText="Type: sw" width={260} />
        <Field type="vexo-qrcode" value="https://vexo.example" width={100} height={100} />
      </FieldExample>
      <FieldExample title="Number, date and time">
        <Field type="numberfield" label="Amount" bind={[person, "amount"]} format="0,000.00" />
        <Field
          type="numberfield"
          label="Pieces"
          value={3}
          hideTrigger={false}
          minValue={0}
          decimalPrecision={0}
        />
        <Field type="vexo-fractionfield" label="Inches" value={1.375} />
        <Field type="datefield" label="Day" bind={[person, "day"]} />
        <Field type="datefield" label="Next two weeks" minValue={0} maxValue={14} />
        <Field type="timefield" label="Time" bind={[person, "time"]} />
      </FieldExample>
      <FieldExample title="Lists">
        <Field
          type="combo"
          label="Country"
          bind={[person, "country"]}
          items={countries}
          valueField="v"
          forceSelection
        />
        <Field type="combo" label="10,000 articles" items={thousands} emptyText="Type to search" clearable />
        <Field type="combo" label="Only picked" items={countries} editable={false} />
        <Field type="combo" label="Page by page" items={thousands} pageSize={8} />
        <Field type="combo" label="As wide as its items" items={countries} value="Italy" grow />
        <Field type="combo" label="With a search window" items={countries} hasAdvancedSearch />
        <Field type="tagfield" label="Looked up only" items={countries} value={["Austria"]} isLookup />
      </FieldExample>
      <FieldExample title="Boxes">
        <Field type="checkbox" boxLabel="Agrees" bind={[person, "agrees"]} />
        <Field type="tricheckbox" boxLabel="Some of them" indeterminate />
        <Field type="radiogroup" label="Size" bind={[person, "size"]} items={sizes} />
        <Field type="checkboxgroup" label="Sizes" value={["s", "l"]} items={sizes} columns={2} />
      </FieldExample>
      <FieldExample title="States">
        <Field type="textfield" label="Read-only" value="Can be copied" readOnly />
        <Field type="textfield" label="Disabled" value="Not now" disabled />
        <Field type="textfield" label="Wrong" value="" activeErrors={["Required"]} />
        <Field type="displayfield" label="Display" value={MARKUP} />
      </FieldExample>
      <FieldExample title="Labels on the left">
        <Field type="textfield" label="Name" labelAlign="left" value="Ann Miller" width={300} />
        <Field type="checkbox" label="Agrees" labelAlign="left" value />
      </FieldExample>
    </>
  );
}

export default { title: "Fields", order: 1, Draw: Fields } satisfies Section;
