import MuiButton, { type ButtonProps as MuiButtonProps } from "@mui/material/Button";
import { classNames } from "../classNames";
import { Glyph } from "../Glyph";
import type { Icon } from "../icons";
import { type MenuButtonProps, useMenu } from "../menus/useMenu";
import "./buttons.css";

const looks = {
  primary: { variant: "contained", color: "primary" },
  danger: { variant: "contained", color: "error" },
  outlined: { variant: "outlined", color: "primary" },
  text: { variant: "text", color: "primary" },
  quiet: { variant: "text", color: "secondary" },
} as const;

export type ButtonLook = keyof typeof looks;

export interface ButtonProps extends Omit<MuiButtonProps, "variant" | "color">, MenuButtonProps {
  look?: ButtonLook;
  /** Icon in front of the text. */
  glyph?: Icon;
  /** What the button does, or why it is disabled. */
  tip?: string;
  /** Makes the button a switch: whether it is on. */
  pressed?: boolean;
}

/** A button with a text. With a menu, a click opens that. */
export function Button(props: ButtonProps) {
  const { look = "outlined", glyph, tip, pressed, className, ...others } = props;
  const { menu, menuAlign, onClick, ...rest } = others;
  const { variant, color } = looks[look];
  const { attributes, opened } = useMenu({ menu, menuAlign }, onClick);
  return (
    <>
      <MuiButton
        variant={variant}
        color={color}
        aria-pressed={pressed}
        data-tip={tip}
        aria-description={tip}
        className={classNames(`vexo-button-${variant}-${color}`, pressed && "pressed", className)}
        startIcon={glyph && <Glyph code={glyph} />}
        {...rest}
        {...attributes}
      />
      {opened}
    </>
  );
}
