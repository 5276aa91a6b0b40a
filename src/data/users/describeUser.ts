import { html } from "../../base/text/html";

type Person = { name?: string; email?: string };

/** Who a user is: the name with the e-mail address behind it, or the address alone. */
export function nameAndEmail({ name, email = "" }: Person): string {
  return name ? `${name} <${email}>` : email;
}

/** The same as markup. */
export function describeUser(user: Person): string {
  return html`${nameAndEmail(user)}`;
}
