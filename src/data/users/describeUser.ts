import { html } from "../../base/text/html";
import { groupBy } from "../../base/values/groupBy";

type Person = { name?: string; email?: string };

/** Who a user is: the name with the e-mail address behind it, or the address alone. */
export function nameAndEmail({ name, email = "" }: Person): string {
  return name ? `${name} <${email}>` : email;
}

/** The same as markup. */
export function describeUser(user: Person): string {
  return html`${nameAndEmail(user)}`;
}

/** Those who share their name with others get their address into it. */
export function withDistinctNames<P extends Person>(people: readonly P[]): P[] {
  const namesakes = groupBy(people, ({ name }) => name);
  const isAlone = ({ name }: P) => namesakes.get(name)?.length === 1;
  return people.map((person) =>
    isAlone(person) || !person.email ? person : { ...person, name: nameAndEmail(person) },
  );
}
