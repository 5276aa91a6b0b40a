import { Button as MuiButton, type ButtonProps as MuiButtonProps } from "@mui/material";
import { Glyph } from "./Glyph";

type Variant = "contained" | "outlined" | "text";
type Color = "primary" | "secondary" | "error" | "success" | "warning" | "info";
/** How a button is drawn, as its style class says it. */
export type ButtonLook = `vexo-button-${Variant}-${Color}`;

export interface ButtonProps extends Omit<MuiButtonProps, "variant" | "color"> {
  look?: ButtonLook;
  /** Icon in front of the text, as a code point. */
  glyph?: number;
}

export function Button({ look = "vexo-button-outlined-primary", glyph, className, ...rest }: ButtonProps) {
  const [, , variant, color] = look.split("-") as [string, string, Variant, Color];
  return (
    <MuiButton
      variant={variant}
      color={color}
      className={[look, className].filter(Boolean).join(" ")}
      startIcon={glyph && <Glyph code={glyph} />}
      {...rest}
    />
  );
}
