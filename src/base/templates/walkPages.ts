import { childrenOf, type PageComponent } from "./PageComponent";

/** Answers something for a component, from the paths of key and name that lead to it. */
type Visit<T> = (component: PageComponent, keyPath: string, namePath: string | null) => T;

/** Visits every component of the pages, depth first, and collects the answers that hold something. */
export function walkPages<T>(pages: readonly PageComponent[], visit: Visit<T>): NonNullable<T>[] {
  const answers: NonNullable<T>[] = [];
  const walk = (components: readonly PageComponent[], keyPath: string, namePath: string | null) => {
    for (const component of components) {
      const answer = visit(component, keyPath, namePath);
      if (answer !== undefined && answer !== null && answer !== "") answers.push(answer);
      walk(childrenOf(component), keyPathBelow(component, keyPath), namePathBelow(component, namePath));
    }
  };
  walk(pages, "", "");
  return answers;
}

function keyPathBelow({ key, shallow }: PageComponent, path: string): string {
  return key && !shallow ? `${path}${key}.` : path;
}

/** None beneath a component that has a key, but no name. */
function namePathBelow({ key, keyName, shallow }: PageComponent, path: string | null): string | null {
  if (path === null || (key && !keyName)) return null;
  return keyName && !shallow ? `${path}${keyName}.` : path;
}
