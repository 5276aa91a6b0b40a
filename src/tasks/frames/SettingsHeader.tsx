/*
 * Heads a settings page with its title, a search field and, where the page can create records, a
 * button for that. It keeps no state: the search text and the click go straight to the callbacks.
 */
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { SearchField } from "../../ui/fields/SearchField";
import "./frames.css";

interface SettingsHeaderProps {
  title: string;
  placeholder: string;
  /**
   * Filtering by the text is left to the caller, which also decides when the header is locked.
   */
  onSearch: (text: string) => void;
  /** Without it there is no button. */
  onNew?: () => void;
  /** Locks the search and the button. */
  disabled?: boolean;
}

export function SettingsHeader(props: SettingsHeaderProps) {
  const { title, placeholder, onSearch, onNew, disabled = false } = props;
  const { t } = useTranslate();
  return (
    <header className="page-header">
      <h2>{title}</h2>
      <SearchField hint={placeholder} onSearch={onSearch} disabled={disabled} />
      <div className="page-header-actions">
        {onNew && (
          <Button look="primary" glyph="plus" disabled={disabled} onClick={onNew}>
            {t("settings.create-button.label")}
          </Button>
        )}
      </div>
    </header>
  );
}
