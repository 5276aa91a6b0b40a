import DOMPurify from "dompurify";
import { useMemo } from "react";

const TAGS = `a b big br code div em font h1 h2 h3 h4 h5 h6 hr i li ol p pre s small span strong sub sup
  table tbody td th thead tr u ul`;
const formatting = {
  ALLOWED_TAGS: TAGS.split(/\s+/),
  ALLOWED_ATTR: ["align", "color", "colspan", "face", "href", "rowspan", "size", "style", "title"],
  // The page gives such attributes a meaning: one of them holds the markup of a tip.
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
};
const HARMLESS_STYLES = /^(?:color|background-color|font|text|line-height|white-space|vertical-align)/;

/** Text from a document, shown with its plain formatting. Nothing in it can act, load or cover the page. */
export function FormattedText({ children }: { children: string }) {
  const html = useMemo(() => (/[<&]/.test(children) ? sanitized(children) : undefined), [children]);
  if (html === undefined) return children;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: only formatting is left in it
  return <span dangerouslySetInnerHTML={{ __html: html }} />;
}

function sanitized(markup: string): string {
  const holder = document.createElement("template");
  holder.innerHTML = DOMPurify.sanitize(markup, formatting);
  for (const element of holder.content.querySelectorAll<HTMLElement>("[style]"))
    keepHarmlessStyles(element.style);
  for (const link of holder.content.querySelectorAll("a"))
    Object.assign(link, { target: "_blank", rel: "noopener" });
  return holder.innerHTML;
}

function keepHarmlessStyles(style: CSSStyleDeclaration): void {
  for (const name of [...style])
    if (!HARMLESS_STYLES.test(name) || /url\(/i.test(style.getPropertyValue(name)))
      style.removeProperty(name);
}
