import { encodeHtml } from "../../base/text/encodeHtml";

/** Who a user is, as markup: the name with the e-mail address behind it, or the address alone. */
export function describeUser({ name, email = "" }: { name?: string; email?: string }): string {
  return encodeHtml(name ? `${name} <${email}>` : email);
}
