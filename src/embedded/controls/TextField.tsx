import { ControlledField, type FieldProps } from "./ControlledField";

const lineHeight = 20;
const padding = 12;

/** Text of one line, or with `rows` of several: it grows from the first number to the second. */
export function TextField({
  rows,
  ...rest
}: FieldProps<string> & { rows?: readonly [least: number, most: number] }) {
  if (!rows) return <ControlledField type="textfield" {...rest} />;
  const [growMin, growMax] = rows.map((count) => count * lineHeight + padding);
  return (
    <ControlledField type="textarea" settings={{ growMin, growMax, preventScrollbars: false }} {...rest} />
  );
}
