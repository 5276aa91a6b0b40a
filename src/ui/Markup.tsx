import DOMPurify from "dompurify";
import { useMemo } from "react";

/** Shows markup without anything in it that could act. Names that go into it are encoded first. */
export function Markup({ children }: { children: string }) {
  const html = useMemo(
    () => ({ __html: DOMPurify.sanitize(children, { ADD_ATTR: ["target"] }) }),
    [children],
  );
  // biome-ignore lint/security/noDangerouslySetInnerHtml: it has just been made safe
  return <span dangerouslySetInnerHTML={html} />;
}
