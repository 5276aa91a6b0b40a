import { observer } from "mobx-react-lite";
import type { MouseEvent } from "react";
import { PictureOr } from "../../core/pictures/PictureOr";
import { Glyph } from "../../ui/Glyph";
import { glyphOf, storedIcon } from "../../ui/icons";
import { formatDisplayDate, formatDisplayDateTime } from "../dates";

/** What a tile shows of a document. An entry that is observable redraws its own tile when it changes. */
export interface FormEntry {
  readonly formId?: string;
  /** An address that holds a query already. */
  readonly thumbnail?: string;
  /** The code point of the template's icon, in hexadecimal digits. */
  readonly faIconUnicode: string;
  readonly templateName?: string;
  readonly title?: string;
  readonly sortDate?: string;
}

export interface TileHandlers {
  onClick(event: MouseEvent, form: FormEntry): void;
  onCheckboxChange(checked: boolean, form: FormEntry): void;
  onEllipsisButtonClick(event: MouseEvent, form: FormEntry): void;
}

interface FormTileProps extends TileHandlers {
  form: FormEntry;
  checked: boolean;
}

/** One document as a card. Its box and its menu button lie beside the button that opens it, so they never do. */
export const FormTile = observer(
  ({ form, checked, onClick, onCheckboxChange, onEllipsisButtonClick }: FormTileProps) => {
    return (
      <li className={checked ? "form-tile checked" : "form-tile"}>
        <button type="button" className="form-tile-card" onClick={(event) => onClick(event, form)}>
          <Face form={form} />
        </button>
        <label className="form-tile-check">
          <input
            type="checkbox"
            aria-label={`Select ${form.title ?? "document"}`}
            checked={checked}
            onChange={({ target }) => onCheckboxChange(target.checked, form)}
          />
        </label>
        <button
          type="button"
          className="form-tile-menu glyph"
          aria-label="Document menu"
          aria-haspopup="menu"
          onClick={(event) => onEllipsisButtonClick(event, form)}
        >
          {glyphOf("ellipsis")}
        </button>
      </li>
    );
  },
);

/** Apart from the card, so that a tick doesn't draw it again. */
const Face = observer(({ form }: { form: FormEntry }) => {
  const { thumbnail, templateName, title, sortDate } = form;
  const formatted = sortDate?.includes("T") ? formatDisplayDateTime : formatDisplayDate;
  return (
    <>
      <span className="form-tile-picture">
        {thumbnail ? (
          <Picture src={thumbnail} />
        ) : (
          <Glyph code={storedIcon(form.faIconUnicode) ?? "folder"} />
        )}
      </span>
      <span className="form-tile-note">{templateName}</span>
      <span className="form-tile-title">{title}</span>
      <span className="form-tile-note form-tile-date">{formatted(sortDate)}</span>
    </>
  );
});

function Picture({ src }: { src: string }) {
  return (
    <PictureOr
      loading="lazy"
      sizes="(max-width: 600px) 480px, (max-width: 800px) 800px, 1440px"
      srcSet={[
        `${src}&h=174&w=192&quality=65&crop 480w`,
        `${src}&h=213&w=226&quality=65&crop 800w`,
        `${src}&h=213&w=280&crop 1440w`,
      ].join()}
      src={`${src}&h=200&w=280&quality=65&crop`}
    >
      <Glyph code="image" className="failed" />
    </PictureOr>
  );
}
