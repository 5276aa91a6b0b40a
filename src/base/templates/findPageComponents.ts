import { emptyContext, type SchemaContext, storedValuesOf } from "./generateDataSchema";
import { childrenOf, type PageComponent } from "./PageComponent";

/** Accepts a component; `excluded` when one above it was refused. */
type Filter = (component: PageComponent, prefix: string, excluded: boolean) => boolean;

/** The component found, false for one that the filter refused; a list for a path that ends with a dot. */
export type FoundComponents = Map<string, PageComponent | false | (PageComponent | false)[]>;

interface Options {
  filter?: Filter;
  context?: SchemaContext;
}

/**
 * Finds components by their path: the keys above, each with a dot, then the component's own key, a sub-key that
 * it stores, or its item id. A path that ends with a dot finds all components with these keys above.
 */
export function findPageComponents(
  components: PageComponent | readonly PageComponent[],
  paths: string | readonly string[],
  options: Options = {},
): FoundComponents {
  const search = new Search(typeof paths === "string" ? [paths] : paths, options);
  search.below(isList(components) ? components : [components], "", false);
  return search.found;
}

/** The first component for a path, if there is one. */
export function findFirstPageComponent(
  components: readonly PageComponent[],
  path: string,
): PageComponent | undefined {
  return firstOf(findPageComponents(components, path).get(path));
}

export function firstOf(found: ReturnType<FoundComponents["get"]>): PageComponent | undefined {
  return (Array.isArray(found) ? found[0] : found) || undefined;
}

class Search {
  readonly found: FoundComponents = new Map();
  readonly #wanted: ReadonlySet<string>;
  /** Every beginning of a wanted path that ends with a dot: nothing is found below any other prefix. */
  readonly #prefixes = new Set<string>([""]);
  readonly #isCollecting: boolean;
  readonly #filter: Filter | undefined;
  readonly #context: SchemaContext;

  constructor(paths: readonly string[], { filter, context = emptyContext }: Options) {
    this.#wanted = new Set(paths);
    this.#isCollecting = paths.some((path) => path.endsWith("."));
    this.#filter = filter;
    this.#context = context;
    for (const path of paths)
      for (let dot = path.indexOf("."); dot >= 0; dot = path.indexOf(".", dot + 1))
        this.#prefixes.add(path.slice(0, dot + 1));
  }

  below(components: readonly PageComponent[], prefix: string, excluded: boolean): void {
    if (!this.#prefixes.has(prefix)) return;
    for (const component of components) {
      if (this.#isDone) return;
      const value = !this.#filter || this.#filter(component, prefix, excluded) ? component : false;
      this.#note(component, prefix, value);
      const below = component.key ? `${prefix}${component.key}.` : prefix;
      this.below(childrenOf(component), below, excluded || !value);
    }
  }

  get #isDone(): boolean {
    return !this.#isCollecting && this.found.size === this.#wanted.size;
  }

  #note(component: PageComponent, prefix: string, value: PageComponent | false): void {
    if (prefix.endsWith(".") && this.#wanted.has(prefix)) {
      const list = this.found.get(prefix);
      if (Array.isArray(list)) list.unshift(value);
      else this.found.set(prefix, [value]);
      return;
    }
    for (const path of this.#pathsOf(component, prefix))
      if (this.#wanted.has(path) && !this.found.has(path)) this.found.set(path, value);
  }

  *#pathsOf(component: PageComponent, prefix: string): Iterable<string> {
    const { key, itemId } = component;
    if (key) {
      yield prefix + key;
      for (const stored of storedValuesOf(component, this.#context) ?? [])
        if (!stored.isItem) yield prefix + key + stored.key;
    }
    if (itemId) yield prefix + itemId;
  }
}

function isList(
  components: PageComponent | readonly PageComponent[],
): components is readonly PageComponent[] {
  return Array.isArray(components);
}
