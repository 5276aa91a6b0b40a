import { controlType } from "../../base/templates/controlTypes";
import { firstOf } from "../../base/templates/findPageComponents";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import { type KeyChoice, keyChoices } from "../../data/templates/keyChoices";
import type { Template } from "../../data/templates/Template";
import { type Named, Names } from "../../ui/grid/columns/Names";

/** The data keys that a relationship can name. Each list is made when it is first read. */
export class KeyPickers {
  readonly source = picker(() => this.origin.keyMap);
  readonly target = picker(() => this.targetTemplate?.keyMap ?? []);
  readonly topLevel = picker(() => this.origin.keyMap.filter(({ key }) => !key.includes(".")));
  /** The repeated parts of the origin. */
  readonly paths = picker(() => pathsIn(this.origin.keyMap));
  /** The fields of the target that a user can fill in. */
  readonly inputs = picker(() => (this.targetTemplate ? inputsOf(this.targetTemplate) : []));

  constructor(
    readonly origin: Template,
    readonly targetTemplate: Template | undefined,
  ) {}
}

/** Whether a key stands at the top level of the origin once a row of `pluckKey` has been lifted there. */
export function isTopLevel(key: string, pluckKey: string | undefined): boolean {
  const [first, ...rest] = key.split(".");
  return !rest.length || (rest.length === 1 && first === pluckKey);
}

function picker(read: () => readonly KeyMapRow[]): Names {
  let choices: Named[] | undefined;
  const named = ({ key, description }: KeyChoice) => ({ value: key, name: description });
  return new Names(() => {
    choices ??= keyChoices(read()).map(named);
    return choices;
  });
}

function pathsIn(keyMap: readonly KeyMapRow[]): KeyMapRow[] {
  const paths = new Map<string, KeyMapRow>();
  for (const row of keyMap) {
    const key = beforeDot(row.key);
    // A value without a name says nothing about that of its part.
    if (key && !paths.get(key)?.name) paths.set(key, { ...row, key, name: beforeDot(row.name ?? "") });
  }
  return [...paths.values()];
}

function beforeDot(path: string): string {
  return path.slice(0, Math.max(0, path.indexOf(".")));
}

function inputsOf(template: Template): KeyMapRow[] {
  const rows = template.keyMap.filter(({ key, type }) => type !== "file" && /^[^.-]+(\._)?$/.test(key));
  const components = template.findPageComponents(
    template.pages,
    rows.map(({ key }) => key),
  );
  return rows.filter(({ key }) => controlType(firstOf(components.get(key))?.xtype ?? "").isFormField);
}
