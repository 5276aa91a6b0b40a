/*
 * Fills the gaps in a designer's template from one constant set of blank values.
 */
import { withDefaults } from "../http/withDefaults.ts";
import type { Item } from "../records/Item.ts";
import type { TemplateContent } from "../records/Template.ts";

/**
 * A template sent without flags of its own counts as unpublished and hidden, with empty lists.
 */
const blank: TemplateContent = {
  name: "",
  group: "",
  index: 0,
  published: false,
  hidden: true,
  divs: [],
  primaryKeyStringTemplates: [],
  files: [],
  lists: [],
  keyMap: [],
  defaultData: [],
  attachments: [],
  mergeSettings: {},
  mergeTemplates: [],
  syncSettings: [],
};

/** A template's content as a designer sent it. */
export function templateContent(sent: Item) {
  return withDefaults(sent, blank);
}
