/*
 * Describes the audit of a supplier as a form whose departments can be added one by one, each with
 * its own table of questions. The answers give a score, and the score decides when the next audit
 * is due. Questions that come with the start data are marked as given, which locks their wording.
 * An access rule for the inspector's role covers the terms and the date of the next audit.
 */
import type { Lists } from "../seedLists.ts";
import type { Roles } from "../seedRoles.ts";
import { box, field, fieldset, page, panel } from "./components.ts";
import { supplierField } from "./supplierField.ts";
import type { TemplateDraft } from "./TemplateDraft.ts";

/**
 * Lists and roles have to be seeded before this template, because their ids are written into the
 * bindings and into the access rule.
 */
interface Links {
  /**
   * Only the suppliers and the answers are used. The score turns each answer into a number and
   * divides the average by 2, so the values in the list of answers must be numeric, with 2 as the
   * best for a full score of 100.
   */
  lists: Lists;
  /**
   * Only the inspector's role is read. The access rule names "_terms", the item id that the page
   * sets for itself, and also the keys of the two fields on it. Renaming the page or a field
   * without changing the rule would leave it without its restriction.
   */
  roles: Roles;
}

/** A tour through a supplier's factory, one page for each department. What it costs is for managers only. */
export function supplierAudit({ lists, roles }: Links): TemplateDraft {
  // Reduces a list to its id and marks it as a company's own. "as const" keeps "user" a fixed
  // word, as the type of a binding requires.
  const userList = ({ listId }: { listId: string }) => ({ listId, type: "user" as const });

  // Answers of 2, 1 and 2 average 1.67, which makes a score of 83: no colour, as that lies between
  // 60 and 85, and the next audit is due in 12 months. A score of 59 turns red and halves the wait
  // to 6 months, while 60 already counts as passed. Without any answer the score is null, and so
  // is the date.
  return {
    name: "Supplier Audit",
    group: "2|f275|Suppliers",
    index: 0,
    titleTpl: "Audit {supplier-display} {date}",
    thumbnailKey: "departments.photo",
    // Inspections find the audit of their supplier by its code.
    primaryKeyStringTemplates: ["{supplier}"],
    lists: {
      _supplier: userList(lists.suppliers),
      "_departments-questions-answer": userList(lists.answers),
    },

    pages: [
      page("Supplier", [
        {
          xtype: "documentheader",
          layout: { type: "hbox", align: "middle", padding: "8 16" },
          style: { "background-color": "#ECEFF1" },
          ...box,
          items: [
            {
              xtype: "label",
              text: "Supplier Audit",
              flex: 1,
              style: { "font-size": "20px", "font-weight": "bold" },
            },
            { xtype: "pagenumber", value: "1", width: 40 },
            { xtype: "pagestotal", value: "4", fieldLabel: "/", labelWidth: 10, width: 60 },
          ],
        },
        fieldset("Visit", [
          supplierField(),
          field("datefield", "date", "Date", { autofill: "date", indexed: true, export: true }),
          field("textfield", "auditor", "Auditor", { export: true, autofill: "userrealname" }),
          // Shown from the start, stored only once it is changed.
          field("numberfield", "shifts", "Shifts a Day", {
            keyName: "Shifts",
            value: 1,
            minValue: 1,
            decimalPrecision: 0,
          }),
          field("touchslider", "impression", "First Impression", {
            keyName: "Impression",
            minValue: 0,
            maxValue: 10,
            increment: 1,
          }),
        ]),
      ]),

      page("Departments", [
        {
          xtype: "dynamicpages",
          key: "departments",
          title: "Departments",
          toolbar: true,
          toolbarAddText: "Add Department",
          toolbarRemoveText: "Remove Department",
          ...box,
          items: [
            page("{Counter}. {departments.name}", [
              field("textfield", "name", "Department", {
                keyName: "Name",
                export: true,
                allowBlank: false,
                maxWidth: 500,
                margin: "0 0 12",
              }),
              {
                xtype: "table",
                key: "questions",
                title: "Questions",
                toolbar: true,
                rows: 1,
                columns: [
                  {
                    xtype: "gridcol",
                    key: "question",
                    export: true,
                    text: "Question",
                    flex: 2,
                    cellWrap: true,
                  },
                  {
                    xtype: "listcol",
                    key: "answer",
                    export: true,
                    text: "Answer",
                    width: 120,
                    editor: { forceSelection: true },
                  },
                  { xtype: "gridcol", key: "note", export: true, text: "Note", flex: 1, cellWrap: true },
                  { xtype: "checkcol", key: "given", text: "Given", hidden: true },
                ],
              },
              {
                xtype: "photofield",
                key: "photo",
                label: "Photo",
                width: 380,
                height: 285,
                margin: "12 0 0",
              },
            ]),
          ],
        },
      ]),

      page("Result", [
        panel("Result", [
          field("displayfield", "score", "Score in %", {
            keyName: "Score",
            dataType: "number",
            indexed: true,
            export: true,
            htmlEncode: true,
          }),
          field("datefield", "next", "Next Audit", { export: true, minValue: "0" }),
          field("textarea", "summary", "Summary", { export: true, grow: true, colspan: 2 }),
          { xtype: "attachmentbutton", key: "certificates", label: "Certificates", width: 40 },
          { xtype: "invitepartner", width: 40 },
        ]),
      ]),

      page(
        "Terms",
        [
          panel("Terms (Managers Only)", [
            field("numberfield", "rate", "Price per Minute in USD", {
              keyName: "MinuteRate",
              decimalPrecision: 3,
              isProtectedData: true,
            }),
            field("textarea", "terms", "Terms", { isProtectedData: true }),
          ]),
        ],
        { itemId: "_terms" },
      ),
    ],

    calculations: [
      {
        formula:
          "any({departments.questions.answer}) ? round(avg(toNumber({departments.questions.answer})) / 2 * 100) : null",
        display: "{score}",
      },
      {
        formula: "{date} && any({score}) ? addMonths({date}, {score} < 60 ? 6 : 12) : null",
        display: "{next}",
      },
    ],

    conditionalStyles: [
      // Auditors answer the questions that are there, and may add some of their own.
      {
        rule: "{departments.questions.given}",
        style: {},
        config: { readOnly: true },
        fields: ["departments.questions.question"],
      },
      { rule: "{score} < 60", style: { color: "#C62828" }, config: {}, fields: ["score"] },
      { rule: "{score} >= 85", style: { color: "#2E7D32" }, config: {}, fields: ["score"] },
    ],

    // Inspectors see neither the terms nor may they move the date of the next audit.
    accessRestriction: {
      userRoleIds: [roles.inspector.roleId],
      keys: [],
      isBlacklist: true,
      defaultKeyRestrictionType: 0,
      keyRestrictions: [
        { key: "_terms", type: 2 },
        { key: "rate", type: 2 },
        { key: "terms", type: 2 },
        { key: "next", type: 1 },
      ],
    },

    defaultData: [
      {
        name: "First Audit",
        data: [
          ...department(0, "Cutting", ["Is fabric inspected before cutting?", "Are knives guarded?"]),
          ...department(1, "Sewing", ["Is every machine maintained on time?", "Are needles counted?"]),
          ...department(2, "Packing", ["Is the metal detector tested each day?"]),
        ],
      },
      {
        name: "Follow-up Audit",
        data: department(0, "Corrective Actions", ["Have all actions of the last audit been carried out?"]),
      },
    ],
  };
}

/**
 * Writes the start data of one department as a flat list of paths and values: one entry for the
 * name and two for each question. "Sewing" with its two questions gives five entries. The "given"
 * mark is what the style rule looks at to make a question read-only; a question that an auditor
 * adds lacks it and stays editable. Rows count from 0, and each department of a data set needs a
 * row of its own, or its entries would share the paths of another.
 */
function department(row: number, name: string, questions: string[]) {
  // Data paths carry the row number, as in "departments.1.questions.0.question", whereas formulas
  // and rules name the same field without it. The words between the numbers are the keys of the
  // components and must match them.
  const path = `departments.${row}`;
  return [
    { k: `${path}.name`, v: name },
    ...questions.flatMap((question, index) => [
      { k: `${path}.questions.${index}.question`, v: question },
      { k: `${path}.questions.${index}.given`, v: true },
    ]),
  ];
}
