/*
 * Defines the columns of the rules grid and the components that a rule can target. targetsOf walks
 * the pages into a list of keys, names and descriptions, which ruleColumns offers as choices in
 * the tag field and uses to describe the targets in the cells. Style and config cells draw a line
 * for each property.
 */
import type { ReactNode } from "react";
import { walkPages } from "../../../base/templates/walkPages";
import type { CondStyle } from "../../../data/conditionalStyles/CondStyle";
import type { Template } from "../../../data/templates/Template";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { rowNumberColumn } from "../../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import { shownTitle } from "../fieldList";
import { renderFormula } from "../formulaDisplay";
import { missingAnswer } from "../missingAnswer";

export const RULE_RESULT = "<Rule Result>";
const NO_PATH =
  "Direct children of a dynamic field cannot query by id, only by its path followed by a dot, e.g. a.b.";

export function ruleColumns(template: Template, targets: readonly Target[]): ColumnSettings<CondStyle>[] {
  const descriptions = new Map(targets.map(({ key, description }) => [key, description]));
  return [
    rowNumberColumn(),
    textColumn({
      dataIndex: "rule",
      text: "Rule",
      flex: 3,
      minWidth: 200,
      cellWrap: true,
      emptyCellText: 'E.g.: value == "Accepted"',
      editor: { ariaLabel: "Rule" },
      // The rule's targets go along because "value" in its formula stands for them.
      render: (_, { rule, fields }) => renderFormula(rule, template, missingAnswer(rule, template, fields)),
    }),
    mapColumn("style", "Style"),
    mapColumn("config", "Config"),
    {
      dataIndex: "fields",
      text: "Target Components",
      flex: 3,
      minWidth: 200,
      maxWidth: 400,
      cellWrap: true,
      // Descriptions are looked up by key; a target that isn't among them is shown as it was
      // typed.
      render: (_, { fields }) => drawTargets(fields, descriptions, template),
      editor: {
        xtype: "tagfield",
        ariaLabel: "Target Components",
        items: targets,
        valueField: "key",
        displayField: "description",
        autoSelect: false,
        openOnFocus: true,
        createNewOnEnter: true,
        createNewOnBlur: true,
      },
    },
  ];
}

export type Target = {
  key: string;
  /** The names of the component and of those around it, if all have one. */
  name: string | undefined;
  description: string;
};

/** Every component of the template, under the id by which a rule names it. */
export function targetsOf({ pages }: Template): Target[] {
  return walkPages(
    pages,
    (component, _keys, namePath, key) => {
      const { keyName, xtype } = component;
      // With the path "a." and the key name "b" this gives "a.b". It is undefined as soon as the
      // component or the path has no name.
      const name = keyName && namePath !== null ? namePath + keyName : undefined;
      // Without a full name, what the form shows is used, and then the xtype. The key in brackets
      // tells components with the same text apart.
      const description = `${name ?? (shownTitle(component) || xtype)} (${key})`;
      // A rule names its targets by key, so a component without one can't be a target.
      return key ? { key, name, description } : undefined;
    },
    { ids: "target" },
  );
}

function mapColumn(kind: "style" | "config", text: string): ColumnSettings<CondStyle> {
  // A colour sample is drawn for names that contain "color" or "background". Null has no colour to
  // show and is written as the rule's result.
  const drawLine = ([name, value]: [string, unknown]) => (
    <div key={name}>
      <span className="grid-blank">{name}:</span>{" "}
      {/color|background/.test(name) && value !== null && (
        <span className="grid-color" style={{ backgroundColor: String(value) }} />
      )}{" "}
      {value === null ? RULE_RESULT : String(value)}
    </div>
  );
  return {
    dataIndex: kind,
    text,
    flex: 2,
    minWidth: 130,
    maxWidth: 250,
    cellWrap: true,
    // These columns have no editor; the controller opens the property window on a click instead.
    cellClass: () => "opens-window",
    render: (_, rule) => Object.entries(rule[kind]).map(drawLine),
  };
}

/** Those that can't work stand first. */
function drawTargets(
  fields: readonly string[],
  descriptions: ReadonlyMap<string, string>,
  template: Template,
): ReactNode {
  const leadsNowhere = (target: string) => {
    // Cuts behind the dot of the last "._": "a.b._c" gives "a.b.". Without "._" the index is -1,
    // and adding 1 makes the path empty.
    const path = target.slice(0, target.lastIndexOf("._") + 1);
    // Wrong is only a target that is no known key, has such a path and finds no component there.
    // Other unknown targets stay unmarked.
    return !descriptions.has(target) && path !== "" && !template.findFirstPageComponent(path);
  };
  // The first map makes a new array, so sorting leaves the rule's own list in its order.
  return fields
    .map((target) => ({ target, text: descriptions.get(target) ?? target, isWrong: leadsNowhere(target) }))
    .sort((a, b) => Number(b.isWrong) - Number(a.isWrong) || a.text.localeCompare(b.text))
    .map(({ target, text, isWrong }) => (
      <div
        key={target}
        className={isWrong ? "formula-wrong" : undefined}
        data-tip={isWrong ? NO_PATH : undefined}
      >
        {text}
      </div>
    ));
}
