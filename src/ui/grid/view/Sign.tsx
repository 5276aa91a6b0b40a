import { glyphOf, type Icon } from "../../icons";
/** A character of the icon font, without anything else: a grid may draw hundreds of them. */
export function Sign({ code, className = "grid-sign" }: { code: Icon; className?: string }) {
  return (
    <span aria-hidden className={className}>
      {glyphOf(code)}
    </span>
  );
}
