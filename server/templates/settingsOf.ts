import type { Template } from "../records/Template.ts";

/** What of a template is written past the designer, except how documents are made from others. */
export function settingsOf(template: Template) {
  const { accessRestriction, syncSettings, eventMaps, locationSettings } = template;
  const { primaryKeyStringTemplates, foreignKeySettings, sortDatesKey, sortByTpl } = template;
  return {
    ...{ accessRestriction, syncSettings, eventMaps, locationSettings },
    ...{ primaryKeyStringTemplates, foreignKeySettings, sortDatesKey, sortByTpl },
  };
}
