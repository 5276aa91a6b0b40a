import { glyphOf } from "../icons";
import { isMobile } from "./device";
import { Field } from "./Field";

interface SearchFieldProps {
  /** What can be searched for, shown while the field is empty. */
  hint: string;
  onSearch: (term: string) => void;
  /** The term that is searched for already. */
  value?: string;
  /** On phones, the keyboard would cover the list that is searched. */
  autoFocus?: boolean;
  disabled?: boolean;
  /** How long typing must pause, in milliseconds: for searches that the server answers. */
  checkChangeBuffer?: number;
}

/** Searches at each key: a list that waited for a pause would move away under the click that ends it. */
export function SearchField({
  hint,
  onSearch,
  autoFocus,
  checkChangeBuffer = 0,
  ...settings
}: SearchFieldProps) {
  return (
    <Field
      type="searchfield"
      {...settings}
      autoFocus={autoFocus && !isMobile}
      checkChangeBuffer={checkChangeBuffer}
      cls="search-field"
      ariaLabel="Search"
      emptyText={`${glyphOf("magnifying-glass")} ${hint}`}
      onChange={(term: string) => onSearch(term)}
    />
  );
}
