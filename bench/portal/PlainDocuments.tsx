/*
 * Draws a list of documents, as rows or as tiles, with the class names of the portal but with no
 * more than React's own state behind them. `PlainDocuments` keeps the shown documents and the
 * ticked ids, and hands its two setters to `plain`, through which a measurement changes them from
 * outside. The rows and tiles are memoized, so a change costs only the items it touches, as long
 * as the other documents remain the same objects.
 */
import { memo, useState } from "react";

/**
 * The ids are all 24 characters long, with zeros in front of the index. Every third document, from
 * index 0 on, has a tree opener, and the 40 template names repeat.
 */
export const forms = Array.from({ length: 10_000 }, (_, index) => ({
  formId: String(index).padStart(24, "0"),
  title: `Inspection ${index}`,
  templateName: `Template ${index % 40}`,
  sortDate: "2026-03-01T09:30:00Z",
  thumbnail: "/resources/images/icon-192.png?",
  hasTree: index % 3 === 0,
  watching: true,
  partners: [{ tenantId: "p", name: "Lotus" }],
  tagInfo: {
    approved: { name: "Approved", bgColor: "#2E7D32" },
    urgent: { name: "Urgent", bgColor: "#6A1B9A", icon: "f06d" },
  },
}));

/**
 * Taken from the data, so a field added there is known here, too.
 */
type Plain = (typeof forms)[number];
/**
 * Takes only a function of the state before, not a value. It must return a new set or array: React
 * skips the update if it gets the same object back.
 */
type Setter<T> = (change: (before: T) => T) => void;

/** Changes what the drawn baseline shows. */
export const plain: { tick: Setter<Set<unknown>>; show: Setter<Plain[]> } = { tick() {}, show() {} };

/** The visible documents as the portal shows them, with its styles, but with nothing else than React. */
export function PlainDocuments(props: { forms: Plain[]; drawn: number; asTiles: boolean }) {
  // The documents given as a prop count only for the first render. Later ones must come through
  // `plain.show`.
  const [shown, show] = useState(props.forms);
  const [ticked, tick] = useState(new Set<unknown>());
  // Repeated in each render, so `plain` drives the list that rendered last.
  Object.assign(plain, { show, tick });
  const Item = props.asTiles ? PlainTile : PlainRow;
  // An item gets a boolean and not the whole set. When one id is ticked, `isTicked` changes for
  // that item alone, and the others skip their render.
  const items = shown
    .slice(0, props.drawn)
    .map((form) => <Item key={form.formId} form={form} isTicked={ticked.has(form.formId)} />);
  // The rows lie directly in the element with the grid's classes. The tiles need a list that lays
  // them out in five equal columns.
  if (!props.asTiles) return <div className="vexo-grid measured document-list">{items}</div>;
  return (
    <div className="grid-outer-container">
      <ul
        className="form-tiles"
        style={{ gridTemplateColumns: "repeat(5, minmax(0, 1fr))", gridAutoRows: 284 }}
      >
        {items}
      </ul>
    </div>
  );
}

interface ItemProps {
  form: Plain;
  isTicked: boolean;
}

/**
 * Made once and shared, as creating a formatter costs far more than using it. It writes the time
 * in the zone of the machine, so the text can differ between machines.
 */
const date = new Intl.DateTimeFormat("en-GB", { dateStyle: "medium", timeStyle: "short" });

/**
 * The thumbnail's address already ends in a question mark, so the size can be appended as further
 * parameters. Here it is a square of 60, in a tile 280 by 213. The tick is shown by classes alone,
 * on the row and on its check mark.
 */
const PlainRow = memo(({ form, isTicked }: ItemProps) => (
  <div className={isTicked ? "grid-row selected" : "grid-row"} style={{ gridTemplateColumns: "1fr 50px" }}>
    <div className="grid-cell grid-tree">
      <span className={form.hasTree ? "grid-opener" : "grid-opener leaf"} />
      <span className="grid-tree-text grid-form">
        <span className={isTicked ? "check-mark checked" : "check-mark"} />
        <span className="portal-thumbnail">
          <img src={`${form.thumbnail}&w=60&h=60&quality=65&crop`} alt="" />
        </span>
        <span className="grid-form-text">
          <span className="portal-forms-title">
            <small>{form.templateName}</small>
            <span className="glyph portal-grid-item-tag-icon">{"\uf06d"}</span>
            {form.title}
          </span>
          <span className="portal-forms-rowbody">
            <span>
              <span className="pill timestamp">{date.format(new Date(form.sortDate))}</span>
              <span className="pill" style={{ background: form.tagInfo.approved.bgColor }}>
                {form.tagInfo.approved.name}
              </span>
            </span>
            <span className="right-items">
              <span className="pill partner">{form.partners[0].name}</span>
              <button type="button" className="glyph icon">
                {"\uf06e"}
              </button>
            </span>
          </span>
        </span>
      </span>
    </div>
    <button type="button" className="grid-action glyph">
      {"\uf141"}
    </button>
  </div>
));

/**
 * The checkbox follows `isTicked` and has no handler of its own, which is why it is `readOnly`:
 * React warns about a `checked` without either. The picture loads lazily, so a tile far below the
 * visible part may not fetch its own yet.
 */
const PlainTile = memo(({ form, isTicked }: ItemProps) => (
  <li className={isTicked ? "form-tile checked" : "form-tile"}>
    <button type="button" className="form-tile-card">
      <span className="form-tile-picture">
        <img src={`${form.thumbnail}&h=213&w=280&crop`} alt="" loading="lazy" />
      </span>
      <span className="form-tile-note">{form.templateName}</span>
      <span className="form-tile-title">{form.title}</span>
      <span className="form-tile-note form-tile-date">{date.format(new Date(form.sortDate))}</span>
    </button>
    <label className="form-tile-check">
      <input type="checkbox" checked={isTicked} readOnly />
    </label>
    <button type="button" className="form-tile-menu glyph">
      {"\uf141"}
    </button>
  </li>
));
