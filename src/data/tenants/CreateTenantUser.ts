/*
 * Holds one row of user input in which email, name and at least one role are required, and tells a
 * row without any input from a half-filled one.
 */
import { arraynotempty, present } from "../../base/records/checks";
import { derived, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/**
 * The fields that isEmpty is worked out from.
 */
interface User {
  email?: string;
  name?: string;
  roles: string[];
}

/** A user that a new company starts with, while being typed. */
export class CreateTenantUser extends record({
  email: text(undefined, { checks: [present()] }),
  name: text(undefined, { checks: [present()] }),
  roles: list<string>({ checks: [arraynotempty] }),
  isEmpty: derived(({ email, name, roles }: User) => !email && !name && !roles.length),
}) {}
