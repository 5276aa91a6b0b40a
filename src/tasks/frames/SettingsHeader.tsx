import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { SearchField } from "../../ui/fields/SearchField";
import "./frames.css";

/** How long typing must pause before the embedded pages search, in milliseconds. */
export const SEARCH_DELAY = 750;

interface SettingsHeaderProps {
  title: string;
  placeholder: string;
  onSearch: (text: string) => void;
  searchDebounceDuration?: number;
  /** Without it there is no button. */
  onNew?: () => void;
  /** Locks the search and the button. */
  disabled?: boolean;
}

export function SettingsHeader(props: SettingsHeaderProps) {
  const {
    title,
    placeholder,
    onSearch,
    searchDebounceDuration = SEARCH_DELAY,
    onNew,
    disabled = false,
  } = props;
  const { t } = useTranslate();
  return (
    <header className="page-header">
      <h2>{title}</h2>
      <SearchField
        hint={placeholder}
        onSearch={onSearch}
        checkChangeBuffer={searchDebounceDuration}
        disabled={disabled}
      />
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
