import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { Markup } from "../Markup";
import { FloatingPanel } from "../panels/FloatingPanel";
import "./tip.css";
import { tip } from "./tip";

/** Shows the tip of what is pointed at: any element with `data-tip` (a text) or `data-tip-markup`, and cut texts of tables. */
export const Tips = observer(() => {
  useEffect(() => tip.watch(document), []);
  const { target, content } = tip;
  if (!target || !content) return null;
  return (
    <FloatingPanel
      key={content.value}
      at={target}
      align="t-b?"
      onClose={() => tip.hide()}
      passive
      className="tip"
    >
      {content.isMarkup ? <Markup>{content.value}</Markup> : content.value}
    </FloatingPanel>
  );
});
