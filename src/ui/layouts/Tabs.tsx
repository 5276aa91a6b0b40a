import Tab from "@mui/material/Tab";
import MuiTabs from "@mui/material/Tabs";
import { type CSSProperties, type ReactNode, useId, useLayoutEffect, useRef, useState } from "react";
import { IconButton } from "../buttons/IconButton";
import { Glyph } from "../Glyph";
import { watchBoxes } from "../panels/watchBoxes";
import { type Card, Cards } from "./Cards";
import "./tabs.css";
import { type ListedTab, tabListEntries } from "./tabListEntries";

export interface TabPage extends Card, ListedTab {
  hidden?: boolean;
  tip?: string;
  className?: string;
  style?: CSSProperties;
}

interface TabsProps {
  label: string;
  pages: TabPage[];
  active: string | undefined;
  /** Asks for another page; it is shown once `active` says so. */
  onActivate: (id: string) => unknown;
  /** Stands at the end of the tab bar. */
  tools?: ReactNode;
  /** The longest text in the list of all tabs. */
  maxText?: number;
}

/** Pages under a bar of tabs. When the tabs don't fit, a menu lists them. */
export function Tabs({ label, pages, active, onActivate, tools, maxText }: TabsProps) {
  const id = useId();
  const bar = useRef<HTMLDivElement>(null);
  const overflows = useOverflow(bar, pages.length);
  const shown = pages.filter((page) => !page.hidden);
  const value = shown.some((page) => page.id === active) && active;
  return (
    <div className="tabs">
      <div className="tab-bar" ref={bar}>
        <MuiTabs
          aria-label={label}
          variant="scrollable"
          scrollButtons={false}
          value={value}
          onChange={(_, next: string) => onActivate(next)}
        >
          {shown.map((page) => (
            <Tab
              key={page.id}
              id={`${id}-${page.id}`}
              value={page.id}
              label={page.text}
              icon={page.glyph ? <Glyph code={page.glyph} /> : undefined}
              iconPosition="start"
              disabled={page.disabled}
              data-tip={page.tip}
              className={page.className}
              style={page.style}
            />
          ))}
        </MuiTabs>
        {overflows && shown.length > 1 && (
          <IconButton
            glyph="list"
            label="All tabs"
            menuAlign="tr-br?"
            menu={() => tabListEntries(shown, active, onActivate, maxText)}
          />
        )}
        {tools}
      </div>
      <Cards cards={pages} active={active} labelledBy={(page) => `${id}-${page}`} />
    </div>
  );
}

/** Whether the tabs need more room than the bar has. */
function useOverflow(bar: React.RefObject<HTMLElement | null>, tabs: number): boolean {
  const [overflows, setOverflows] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: more tabs need more room
  useLayoutEffect(() => {
    const list = bar.current?.querySelector("[role=tablist]");
    if (!bar.current || !list) return;
    const measure = () => {
      const needed = [...list.children].reduce((sum, tab) => sum + tab.getBoundingClientRect().width, 0);
      setOverflows(needed > (bar.current?.clientWidth ?? 0) + 1);
    };
    measure();
    return watchBoxes([bar.current, list], measure);
  }, [bar, tabs]);
  return overflows;
}
