import type { ReactNode } from "react";
import { registerType, type SettingsOf } from "../../ui/Component";
import { findItem, type ListItem } from "../../ui/fields/lists/items";
import { TagField } from "../../ui/fields/TagField";
import { ControlledField, type FieldProps } from "./ControlledField";
import { type Option, useListOf } from "./SelectField";

/** A tag field in whose list Enter chooses. */
class ChipsField extends TagField {
  /** Only what is chosen ever leaves the list: without it, thousands of options need no look. */
  override get hasFilters(): boolean {
    return this.filterPickList && this.chosen.length > 0;
  }

  override get itemText(): (item: ListItem) => string {
    return (item) => (item as Option).label;
  }
}

registerType("chipsfield", ChipsField);

declare module "../../ui/components/types" {
  interface ComponentTypes {
    chipsfield: typeof ChipsField;
  }
}

export interface AutocompleteProps extends FieldProps<readonly string[]> {
  options: readonly Option[];
  /** Draws an option in the list and in its chip. Only those in view are drawn. */
  renderOption?: (option: ListItem) => ReactNode;
  /** Chosen options stay in the list, ticked. */
  showsChosen?: boolean;
  closesOnChoice?: boolean;
  maxTags?: number;
  hideTagDeleteButton?: boolean;
  loading?: boolean;
}

/** Picks several options of a long list by typing, and shows them as chips. */
export function AutocompleteField(props: AutocompleteProps) {
  const { options, renderOption, showsChosen, closesOnChoice, loading = false, ...others } = props;
  const { maxTags = Number.POSITIVE_INFINITY, hideTagDeleteButton = false, ...rest } = others;
  const settings: SettingsOf<"chipsfield"> = {
    ...useListOf(options),
    drawItem: renderOption,
    drawTag: (value) => {
      const option = findItem(options, "value", value);
      return option && renderOption?.(option);
    },
    filterPickList: !showsChosen,
    collapseOnSelect: closesOnChoice,
    isLoading: loading,
    maxTags,
    hideTagDeleteButton,
  };
  return <ControlledField type="chipsfield" settings={settings} {...rest} />;
}
