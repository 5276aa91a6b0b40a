import { useMemo } from "react";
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
  const { profileOf, ...list } = usePeople({ users, keyOf });
  const known = useMemo(() => value.filter(profileOf), [value, profileOf]);
  return <AutocompleteField {...list} value={known} {...rest} />;
}

/** Picks one person, or with the empty text nobody. Somebody who is gone is shown as nobody. */
export function UserSelect({ users, keyOf, value, onChange, ...rest }: People & FieldProps<string>) {
  const { options, profileOf, renderOption } = usePeople({ users, keyOf });
  return (
    <ControlledField<"combo", string | null>
      type="combo"
      settings={{
        ...useListOf(options),
        clearable: true,
        drawItem: (item) => renderOption((item as Option).value),
      }}
      value={profileOf(value) ? value : null}
      onChange={(key) => onChange?.(key ?? "")}
      {...rest}
    />
  );
}

function usePeople({ users, keyOf = userIdOf }: People) {
  return useMemo(() => {
    const options = users.map((user): Option => ({ value: keyOf(user), label: user.name }));
    const profileOf = (key: string) => users.find((user) => keyOf(user) === key);
    const renderOption = (key: string) => {
      const user = profileOf(key);
      return user && <Person profile={user} />;
    };
    return { options, profileOf, renderOption };
  }, [users, keyOf]);
}

function Person({ profile: { name, photoUrl, userId } }: { profile: Profile }) {
  return (
    <span className="person">
      <UserAvatar name={name} photoUrl={photoUrl} isCompany={!userId} size="small" />
      <span className="ellipsis">{name}</span>
    </span>
  );
}

const userIdOf = ({ userId = "" }: Profile) => userId;
