/*
 * Supplies what the cells of a workflow grid offer: lists fetched from the server, and keys and
 * pages worked out from templates. One object serves all the grids of a window. The server's lists
 * have no entries until they are loaded through `collections`, while templates are looked up in
 * the shared Templates collection.
 */
import { Collection } from "../../base/records/Collection";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import { apiStorage } from "../../data/apiStorage";
import { Choice } from "../../data/choices/Choice";
import { ExportMapping } from "../../data/exports/ExportMapping";
import { type KeyChoice, keyChoices } from "../../data/templates/keyChoices";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import { Names } from "../../ui/grid/columns/Names";
import type { TargetType, Workflow } from "./Workflow";

const tagTriggers = ["Tag", "Untag"];

/** What the workflows' cells offer. The server's lists are loaded once for a window. */
export class WorkflowOptions {
  readonly triggers = choices("workflows/trigger/");
  readonly recipients = choices("workflows/recipient/");
  readonly sharingModes = choices("workflows/tenantSharingMode/");
  readonly environments = choices("workflows/environments/");
  readonly exportFormats = choices("export/settings/formats");
  readonly exportTypes = choices("export/settings/types");
  readonly exportMappings = new Collection(ExportMapping, { storage: ExportMapping.storage() });
  /**
   * Made on the first call for a global or tag workflow and then kept, so templates loaded later
   * add nothing to it.
   */
  #keysOfAllTemplates: KeyChoice[] | undefined;

  /**
   * The controller hands these to its first load, so a list added above has to be named here too.
   */
  get collections() {
    const { triggers, recipients, sharingModes, environments, exportFormats, exportTypes, exportMappings } =
      this;
    return [triggers, recipients, sharingModes, environments, exportFormats, exportTypes, exportMappings];
  }

  /** Setting and removing a tag are the triggers of tags, and only theirs. */
  triggersFor(target: TargetType): Names<string | number> {
    // A trigger stays when both sides agree: of Edit, Create Child, Tag and Untag, tags get the
    // last two and other targets the first two.
    return namesOf(this.triggers, ({ name = "" }) => tagTriggers.includes(name) === (target === "tag"));
  }

  createsChild(workflow: Workflow): boolean {
    // Rows hold trigger values, not names. If Create Child has the value 2, triggers [1, 2] give
    // true; without such a trigger in the list the answer is false.
    const trigger = this.triggers.findBy("name", "Create Child");
    const chosen = workflow.get("triggers");
    return trigger !== undefined && Array.isArray(chosen) && chosen.includes(trigger.value);
  }

  /** The text fields of the documents that a workflow is about. Nothing while it has no template yet. */
  keysFor(workflow: Workflow): KeyChoice[] | undefined {
    if (workflow.targetType === "template") {
      // With undefined the caller asks for a template, whereas a template without text fields
      // gives an empty list.
      const template = templateOf(workflow);
      return template && textKeysOf([template]);
    }
    this.#keysOfAllTemplates ??= textKeysOf(Templates.records);
    return this.#keysOfAllTemplates;
  }
}

export function namesOf(list: Collection<Choice>, offers = (_: Choice) => true): Names<string | number> {
  // The records are read inside the function, so columns can be built before the lists arrive.
  return new Names(() => list.records.filter(offers).map(({ value = "", name = "" }) => ({ value, name })));
}

/** The pages of a workflow's template, in their order. */
export function pagesOf(workflow: Workflow) {
  const pages = templateOf(workflow)?.pages ?? [];
  return pages.map(({ itemId, caption }) => ({ value: itemId, name: String(caption ?? "") }));
}

function templateOf({ targetId }: Workflow): Template | undefined {
  return targetId ? Templates.findBy("templateId", targetId) : undefined;
}

function choices(path: string): Collection<Choice> {
  return new Collection(Choice, { storage: apiStorage(path) });
}

function textKeysOf(templates: readonly Template[]): KeyChoice[] {
  // The first template to use a key names it: if `a` is Buyer in one and Client in the next, only
  // Buyer is offered.
  const byKey = new Map<string, KeyMapRow>();
  for (const { keyMap } of templates)
    for (const row of keyMap) if (row.type === "string" && !byKey.has(row.key)) byKey.set(row.key, row);
  return keyChoices([...byKey.values()]);
}
