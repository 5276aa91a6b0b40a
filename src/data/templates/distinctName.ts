import { computed } from "mobx";
import type { Template } from "./Template";
import { Templates } from "./Templates";

// Kept while nobody observes it, too: lists ask for the names of all templates.
const namesakes = computed(
  () => {
    const seen = new Set<string>();
    return new Set(Templates.records.flatMap(({ name }) => (seen.size < seen.add(name).size ? [] : name)));
  },
  { keepAlive: true },
);

/** A template's name. Where several have the same one, those of partners say whose they are. */
export function distinctName({ name, syncFrom }: Pick<Template, "name" | "syncFrom">): string {
  const partner = syncFrom?.shortName || syncFrom?.name;
  return partner && namesakes.get().has(name) ? `${name} (${partner})` : name;
}
