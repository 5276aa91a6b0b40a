import type { ReactNode } from "react";
import { separators } from "../../base/numbers/numberFormat";
import { isEmpty } from "../../base/values/isEmpty";
import type { PropertySettings } from "../../ui/properties/PropertyGrid";
import { renderValue } from "../../ui/properties/renderValue";

/**
 * What a text names by its data key: a field, one that a list offers unless a data view gives its items, a column of the
 * same table, or a field with a value for it, as in "time:12:30". Any text can also have data keys in braces.
 */
type Naming = "field" | "listed field" | "column" | "field:value";

/** How a property is named, shown and edited. */
export interface Descriptor extends PropertySettings {
  names?: Naming;
  /** False: it is never written into a page. */
  persist?: false;
}

export type Descriptors = Readonly<Record<string, Descriptor>>;

interface Details {
  /** What holds while the property has no value; shown in grey. */
  unset?: string | number | boolean;
  tip?: string;
  names?: Naming;
}

/** The values to choose from, by their texts. */
export type Choices = Readonly<Record<string, string | null>>;

export function inGroup(group: string, descriptors: Descriptors): Descriptors {
  return Object.fromEntries(Object.entries(descriptors).map(([name, each]) => [name, { ...each, group }]));
}

/** Edited as what its value is, and as text while it has none. */
export function text(displayName: string, { unset, tip, names }: Details = {}): Descriptor {
  return {
    displayName,
    tip,
    names,
    ...(unset !== undefined && { renderer: (value) => orGrey(value, String(unset)) }),
  };
}

export function textArea(displayName: string, details?: Details): Descriptor {
  return { ...text(displayName, details), editor: { xtype: "textarea", selectOnFocus: false } };
}

export function number(displayName: string, details?: Details): Descriptor {
  return { ...text(displayName, details), type: "number" };
}

export function yesNo(displayName: string, details?: Details): Descriptor {
  return { ...text(displayName, details), type: "boolean" };
}

export function range(displayName: string, minValue: number, details?: Details): Descriptor {
  return { ...number(displayName, details), editor: { xtype: "numberfield", minValue } };
}

/** How many there are of something: a slip of the finger must not keep the browser busy for good. */
export function count(displayName: string, maxValue: number, details?: Details): Descriptor {
  const editor: Descriptor["editor"] = { xtype: "numberfield", allowDecimals: false, minValue: 0, maxValue };
  return { ...number(displayName, details), editor };
}

export function validated(displayName: string, regex: RegExp, details?: Details): Descriptor {
  return { ...text(displayName, details), type: "string", editor: { xtype: "textfield", regex } };
}

export function color(displayName: string, details?: Details): Descriptor {
  const renderer = (value: unknown) =>
    !isEmpty(value) && (
      <>
        <span className="grid-color" style={{ backgroundColor: String(value) }} /> {String(value)}
      </>
    );
  return { ...text(displayName, details), editor: { xtype: "vexo-colorfield" }, renderer };
}

/** Here `unset` stands for a value that is none of the choices. */
export function dropDown(displayName: string, choices: Choices, { unset, tip }: Details = {}): Descriptor {
  const items = Object.entries(choices).map(([t, v]) => ({ t, v }));
  const renderer = (value: unknown) => {
    const chosen = items.find(({ v }) => v === (value ?? null));
    return chosen?.v ? chosen.t : orGrey(null, String(chosen?.t ?? unset ?? ""));
  };
  const editor: Descriptor["editor"] = {
    xtype: "combo",
    items,
    valueField: "v",
    editable: false,
    forceSelection: true,
  };
  return { displayName, tip, editor, renderer };
}

export function addDefault(choices: Choices): Choices {
  return { ...choices, "--- Default / None ---": null };
}

/** Its tip and its grey text show a sample in the separators of whoever is signed in. */
export function numberFormat({ showsSample }: { showsSample: boolean }): Descriptor {
  const sample = `0${separators.thousands}000${separators.decimal}00`;
  const tip = `Number format, e.g ${sample}`;
  return { ...text("Format", { tip, unset: showsSample ? sample : undefined }), group: "Data" };
}

function orGrey(value: unknown, unset: string): ReactNode {
  return isEmpty(value) ? <span className="grid-blank">{unset}</span> : renderValue(value);
}
