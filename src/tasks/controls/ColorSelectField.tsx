/*
 * Offers the main shades of the accents in a select field, each drawn as a swatch with its name.
 * Options and `NamedColor` take that name from the same function, so a color reads alike in both.
 */
import type { FieldProps } from "../../embedded/controls/ControlledField";
import { type Option, SelectField } from "../../embedded/controls/SelectField";
import { accentColorLabel } from "../../ui/theme/accentColorLabel";
import { accents } from "../../ui/theme/accents";
import { accentColorKey } from "./chips";

const accentColors = Object.values(accents).map(({ main }) => main);

/** Picks the main shade of an accent. A stored color that is none is shown as it is. */
export function ColorSelectField(props: FieldProps<string>) {
  // The comparison is exact, letter case included. An empty value adds no option; one outside the
  // accents adds a single hidden option labelled with the value itself.
  const own =
    props.value && !accentColors.includes(props.value) ? [{ ...optionOf(props.value), hidden: true }] : [];
  return <SelectField options={[...accentColors.map(optionOf), ...own]} {...props} />;
}

/** A color's swatch, followed by its name. */
export function NamedColor({ color }: { color: string }) {
  return (
    <span className="with-icon">
      <ColorSwatch backgroundColor={color} />
      {nameOf(color)}
    </span>
  );
}

function ColorSwatch({ backgroundColor }: { backgroundColor: string }) {
  return <span className="color-swatch" style={{ backgroundColor }} />;
}

function optionOf(color: string): Option {
  return { value: color, label: nameOf(color), content: <NamedColor color={color} /> };
}

function nameOf(color: string): string {
  // Only a main shade is looked up by key; other text serves as its own name.
  return accentColors.includes(color) ? accentColorLabel(accentColorKey(color)) : color;
}
