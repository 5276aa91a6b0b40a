import { glyphOf } from "../icons";
import { Field } from "./Field";

interface SearchFieldProps {
  /** What can be searched for, shown while the field is empty. */
  hint: string;
  /** Called when typing pauses, on Enter, and when the field is cleared. */
  onSearch: (term: string) => void;
  /** The term that is searched for already. */
  value?: string;
  autoFocus?: boolean;
  disabled?: boolean;
  /** How long typing must pause, in milliseconds. */
  checkChangeBuffer?: number;
}

export function SearchField({ hint, onSearch, ...settings }: SearchFieldProps) {
  return (
    <Field
      type="searchfield"
      {...settings}
      cls="search-field"
      ariaLabel="Search"
      emptyText={`${glyphOf("magnifying-glass")} ${hint}`}
      onChange={(term: string) => onSearch(term)}
    />
  );
}
