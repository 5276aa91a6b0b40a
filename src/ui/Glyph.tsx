import type { HTMLAttributes } from "react";
import { classNames } from "./classNames";
import { glyphOf, type Icon } from "./icons";

interface GlyphProps extends Omit<HTMLAttributes<HTMLSpanElement>, "children"> {
  code: Icon;
  /** The outlined form, where the font has one. */
  outlined?: boolean;
}

/** One character of the icon font. It says nothing to a screen reader: what it stands for needs a label. */
export function Glyph({ code, outlined, className, ...rest }: GlyphProps) {
  const classes = classNames("glyph", outlined && "glyph-outlined", className);
  return (
    <span aria-hidden className={classes} {...rest}>
      {glyphOf(code)}
    </span>
  );
}
