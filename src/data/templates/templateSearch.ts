import { searchFor } from "../../base/text/searchFor";

/** Shorter terms would be found in nearly every id. */
const SHORTEST_ID_TERM = 3;

/** Returns the test for what a user has typed to find templates. Case and accents don't count. */
export function templateSearch(term: string): (name: string, group: string, templateId?: string) => boolean {
  const contains = searchFor(term);
  const searchesIds = term.trim().length >= SHORTEST_ID_TERM;
  return (name, group, templateId) =>
    contains(name) || contains(group) || (searchesIds && contains(templateId));
}
