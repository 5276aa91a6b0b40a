import { ControlledField, type FieldProps } from "./ControlledField";

const LINE_HEIGHT = 20;
const PADDING = 12;

/** Text of one line, or with `rows` of several: it grows from the first number to the second. */
export function TextField({
  rows,
  ...rest
}: FieldProps<string> & { rows?: readonly [least: number, most: number] }) {
  if (!rows) return <ControlledField type="textfield" {...rest} />;
  const [growMin, growMax] = rows.map((count) => count * LINE_HEIGHT + PADDING);
  return (
    <ControlledField type="textarea" settings={{ growMin, growMax, preventScrollbars: false }} {...rest} />
  );
}
