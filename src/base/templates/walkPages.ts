import { childrenOf, type PageComponent } from "./PageComponent";

/** Returns something for a component, from the paths of key and name that lead to it, and its id. */
type Visit<T> = (
  component: PageComponent,
  keyPath: string,
  namePath: string | null,
  id: string | undefined,
) => T;

export interface WalkOptions {
  /**
   * What components are known by.
   * - "data": the data key, which leaves out shallow groups. A component without a key has none.
   * - "target": the same, but the bare item id for a component without a key. Conditional styles use these.
   * - "translation": all keys above, those of shallow groups too, then the key or the item id.
   */
  ids?: "data" | "target" | "translation";
  childrenFirst?: boolean;
}

/** Visits every component of the pages, depth first, and collects the results that hold something. */
export function walkPages<T>(
  pages: readonly PageComponent[],
  visit: Visit<T>,
  { ids = "data", childrenFirst = false }: WalkOptions = {},
): NonNullable<T>[] {
  const answers: NonNullable<T>[] = [];
  const collect = (component: PageComponent, keyPath: string, namePath: string | null) => {
    const answer = visit(component, keyPath, namePath, idOf(component, keyPath, ids));
    if (answer !== undefined && answer !== null && answer !== "") answers.push(answer);
  };
  const walk = (components: readonly PageComponent[], keyPath: string, namePath: string | null) => {
    for (const component of components) {
      if (!childrenFirst) collect(component, keyPath, namePath);
      const { key, shallow } = component;
      const below = key && (!shallow || ids === "translation") ? `${keyPath}${key}.` : keyPath;
      walk(childrenOf(component), below, namePathBelow(component, namePath));
      if (childrenFirst) collect(component, keyPath, namePath);
    }
  };
  walk(pages, "", "");
  return answers;
}

/** The components that have a data key, by it, without row indices; of several with one key the last. */
export function componentsByKey(
  pages: readonly PageComponent[] = [],
  isMeant: (component: PageComponent) => unknown = () => true,
): Map<string, PageComponent> {
  return new Map(
    walkPages(pages, (component, _path, _names, key) =>
      key && isMeant(component) ? ([key, component] as const) : undefined,
    ),
  );
}

function idOf({ key, itemId }: PageComponent, keyPath: string, ids: WalkOptions["ids"]): string | undefined {
  if (key) return keyPath + key;
  if (!itemId || ids === "data") return undefined;
  return ids === "target" ? itemId : keyPath + itemId;
}

/** None beneath a component that has a key, but no name. */
function namePathBelow({ key, keyName, shallow }: PageComponent, path: string | null): string | null {
  if (path === null || (key && !keyName)) return null;
  return keyName && !shallow ? `${path}${keyName}.` : path;
}
