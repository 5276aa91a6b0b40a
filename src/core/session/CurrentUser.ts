import { derived, flag, int, list, map, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A tenant or partner that the user may work for. */
export type AccountChoice = {
  tenantId: string;
  name: string;
};

/** The user of this device, signed in or not, as the server described it at the last sign-in. */
export class CurrentUser extends record({
  id: int(1),
  tenantId: text(),
  tenantName: text(),
  /** The partner company that the user works with at present. */
  partnerId: text(),
  partnerName: text(),
  userId: text(),
  /** What a user was called who was deleted, and had the same address in this company. */
  formerIds: list<string>(),
  /** The e-mail address that the user signs in with. */
  userName: text(),
  name: text(),
  email: text(),
  photoUrl: text(),
  initials: derived((user: { name?: string }) => initialsOf(user.name ?? "")),
  /** Signs in with a Microsoft account. */
  usesAD: flag(false),
  roles: list<string>(),
  country: text(),
  locale: text(),
  decimalSeparator: text("."),
  thousandSeparator: text(","),
  enableCodeScan: flag(false),
  saveToPhotoAlbum: flag(false),
  features: map<boolean>(),
  mapsLicense: text(),
  dividers: map(),
  tenants: list<AccountChoice>(),
  partners: list<AccountChoice>(),
  /** Above 0 for those who help other companies. */
  serviceLevel: int(0),
  /** When the sign-in ends. */
  timeout: value<string | number>(0),
  /** Has signed out on purpose. After a session that just ran out, the screens wait for the user to sign in again. */
  hasLeft: flag(false),
  recommendedVersion: text(),
  environment: text(),
}) {}

/** A single word gives its first two characters. An address behind the name gives none. */
export function initialsOf(name: string): string {
  const words = name.split(/\s+/).filter((word) => word && !word.startsWith("<"));
  const characters =
    words.length > 1 ? [words[0], words.at(-1) ?? ""].map(([first]) => first) : [...(words[0] ?? "")];
  return characters.slice(0, 2).join("");
}
