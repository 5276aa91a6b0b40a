import { useMemo } from "react";
import { findItem, type ListItem } from "../../ui/fields/lists/items";
import type { Profile } from "../records/directory";
import { AutocompleteField, type AutocompleteProps } from "./AutocompleteField";
import { ControlledField, type FieldProps } from "./ControlledField";
import { type Option, useListOf } from "./SelectField";
import { UserAvatar } from "./UserAvatar";

interface People {
  users: readonly Profile[];
  /** What stands for a person in the field's value; the user id by default. */
  keyOf?: (profile: Profile) => string;
}

/** Picks several people, each shown with the avatar. Those who are gone are not shown, and leave with the next change. */
export function UsersSelect({ users, keyOf, value, ...rest }: People & Omit<AutocompleteProps, "options">) {
  const options = usePeople({ users, keyOf });
  const known = useMemo(() => value.filter((key) => findItem(options, "value", key)), [value, options]);
  return <AutocompleteField options={options} renderOption={drawPerson} value={known} {...rest} />;
}

/** Picks one person, or with the empty text nobody. Somebody who is gone is shown as nobody. */
export function UserSelect({ users, keyOf, value, onChange, ...rest }: People & FieldProps<string>) {
  const options = usePeople({ users, keyOf });
  return (
    <ControlledField<"combo", string | null>
      type="combo"
      settings={{
        ...useListOf(options),
        clearable: true,
        triggerOnClick: true,
        drawItem: drawPerson,
      }}
      value={value && findItem(options, "value", value) ? value : null}
      onChange={(key) => onChange?.(key ?? "")}
      {...rest}
    />
  );
}

type Person = Option & { profile: Profile };

function usePeople({ users, keyOf = userIdOf }: People): Person[] {
  return useMemo(
    () => users.map((profile) => ({ value: keyOf(profile), label: profile.name, profile })),
    [users, keyOf],
  );
}

function drawPerson(option: ListItem) {
  const { name, photoUrl, userId } = (option as Person).profile;
  return (
    <span className="person">
      <UserAvatar name={name} photoUrl={photoUrl} isCompany={!userId} size="small" />
      <span className="ellipsis">{name}</span>
    </span>
  );
}

const userIdOf = ({ userId = "" }: Profile) => userId;
