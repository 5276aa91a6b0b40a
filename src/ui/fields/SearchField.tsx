import { glyphOf } from "../icons";
import { Field } from "./Field";

interface SearchFieldProps {
  /** What can be searched for, shown while the field is empty. */
  hint: string;
  /** Called when typing pauses, on Enter, and when the field is cleared. */
  onSearch: (term: string) => void;
}

export function SearchField({ hint, onSearch }: SearchFieldProps) {
  return (
    <Field
      type="searchfield"
      cls="search-field"
      ariaLabel="Search"
      emptyText={`${glyphOf("magnifying-glass")} ${hint}`}
      onChange={(term: string) => onSearch(term)}
    />
  );
}
