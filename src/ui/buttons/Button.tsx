import MuiButton, { type ButtonProps as MuiButtonProps } from "@mui/material/Button";
import { classNames } from "../classNames";
import { Glyph } from "../Glyph";
import { type MenuButtonProps, useMenu } from "../menus/useMenu";
import "./buttons.css";

type Variant = "contained" | "outlined" | "text";
type Color = "primary" | "secondary" | "error" | "success" | "warning" | "info";
/** How a button is drawn, as its style class says it. */
export type ButtonLook = `vexo-button-${Variant}-${Color}`;

export interface ButtonProps extends Omit<MuiButtonProps, "variant" | "color">, MenuButtonProps {
  look?: ButtonLook;
  /** Icon in front of the text, as a code point. */
  glyph?: number;
  /** What it does, or why it is disabled. */
  tip?: string;
  /** Makes it a switch: whether it is on. */
  pressed?: boolean;
}

/** A button with a text. With a menu, a click opens that. */
export function Button(props: ButtonProps) {
  const { look = "vexo-button-outlined-primary", glyph, tip, pressed, className, ...others } = props;
  const { menu, menuAlign, onClick, ...rest } = others;
  const [, , variant, color] = look.split("-") as [string, string, Variant, Color];
  const { attributes, opened } = useMenu({ menu, menuAlign }, onClick);
  return (
    <>
      <MuiButton
        variant={variant}
        color={color}
        aria-pressed={pressed}
        data-tip={tip}
        aria-description={tip}
        className={classNames(look, pressed && "pressed", className)}
        startIcon={glyph && <Glyph code={glyph} />}
        {...rest}
        {...attributes}
      />
      {opened}
    </>
  );
}
