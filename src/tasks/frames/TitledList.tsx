/*
 * Renders a headed section whose entries are buttons, and a menu variant that can be hidden. The
 * selection belongs to the caller: an entry only shows the flag it is given and reports its click.
 */
import type { ReactNode } from "react";
import { Glyph } from "../../ui/Glyph";
import type { Icon } from "../../ui/icons";
import "./frames.css";

export interface TitledListEntry {
  /**
   * Serves as the React key, so it must be unique within the list.
   */
  id: string;
  text: string;
  description?: string;
  /**
   * A falsy value such as false leaves out the icon's span, so callers can pass a condition.
   */
  startAdornment?: ReactNode;
  /**
   * Becomes aria-current; no class marks the selected entry.
   */
  selected?: boolean;
  onClick: () => unknown;
}

interface TitledListProps {
  heading: string;
  headingIcon?: Icon;
  headingActions?: ReactNode;
  itemList: readonly TitledListEntry[];
  /** Stands between heading and entries. */
  children?: ReactNode;
}

export function TitledList({ heading, headingIcon, headingActions, itemList, children }: TitledListProps) {
  return (
    <section className="titled-list" aria-label={heading}>
      <header className="vexo-section-heading">
        {headingIcon && <Glyph code={headingIcon} />}
        <h3>{heading}</h3>
        {headingActions}
      </header>
      {children}
      {itemList.map(({ id, text, description, startAdornment, selected, onClick }) => (
        <button key={id} type="button" className="list-entry" aria-current={selected} onClick={onClick}>
          {startAdornment && <span className="list-entry-icon">{startAdornment}</span>}
          <span className="list-entry-text">
            {text}
            {description && <i>{description}</i>}
          </span>
        </button>
      ))}
    </section>
  );
}

/**
 * While hidden it renders nothing at all, so the entries are unmounted.
 */
export function SectionMenu(props: {
  title: string;
  menuItems: readonly TitledListEntry[];
  hidden?: boolean;
}) {
  return props.hidden ? null : <TitledList heading={props.title} itemList={props.menuItems} />;
}
