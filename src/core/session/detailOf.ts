import type { CurrentUser } from "./CurrentUser";

export type UserDetails = Pick<CurrentUser, "userId" | "name" | "email">;

/** What templates fill in of a user by themselves; nothing for all else that they fill in. */
export function detailOf({ userId, name, email }: UserDetails, kind: unknown): string | undefined {
  switch (kind) {
    case "userid":
      return userId;
    case "user":
      return `${name} <${email}>`;
    case "email":
      return email;
    case "userrealname":
      return name;
    default:
      return undefined;
  }
}
