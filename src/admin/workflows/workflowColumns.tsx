/*
 * Defines the columns of the workflow grids, grouped by what they describe, and merges them into
 * one object. A grid calls `workflowColumns` once with its target, puts the target column first
 * and then picks those that its type names. The kinds of cells come from the column helpers; here
 * they get their field, texts, lists and special drawing. Several cells depend on other fields of
 * their row, so their `render` reads the workflow as well as the value. Lists are passed as Names
 * over collections that may still be loading.
 */
import { compareTexts } from "../../base/text/compareTexts";
import { deployment } from "../../core/settings/deployment";
import { Languages } from "../../data/languages/Languages";
import type { Tag } from "../../data/tags/Tag";
import { Tags } from "../../data/tags/Tags";
import { TaskEventTypes } from "../../data/taskEvents/TaskEventTypes";
import { UserProfiles } from "../../data/users/UserProfiles";
import { Names } from "../../ui/grid/columns/Names";
import { roleNames, tagNames, templateNames, userDescriptions } from "../names";
import { restrictorColumn } from "../restrictorColumn";
import {
  type Column,
  check,
  entries,
  hiddenInput,
  key,
  keys,
  line,
  masked,
  noNames,
  one,
  option,
  pill,
  secrets,
  several,
  wholeNumber,
} from "./columnKinds";
import { type TargetType, targets, type Workflow } from "./Workflow";
import { namesOf, pagesOf, type WorkflowOptions } from "./WorkflowOptions";

/**
 * Follows from the result of the function, so a column added to a group below is known by name
 * without a second list.
 */
export type WorkflowColumns = ReturnType<typeof workflowColumns>;

/** Every column that a workflow can have, by name. Each type lists its own. */
export function workflowColumns(target: TargetType, options: WorkflowOptions) {
  // A later group would replace an earlier column of the same name, so names must differ across
  // groups. Fields may repeat: `message` and `htmlMessage` both edit the field "message", one as a
  // plain line and one as a tall cell.
  return {
    ...occasionColumns(target, options),
    ...recipientColumns(options),
    ...emailColumns(options),
    ...taskColumns(),
    ...exportColumns(target, options),
    ...serverColumns(),
    ...documentColumns(options),
    ...scopeColumns(target, options),
  };
}

/** When a workflow runs. */
function occasionColumns(target: TargetType, options: WorkflowOptions) {
  // Global has no names to choose from, so its target column, which is hidden, gets the empty
  // list. In a tag grid an id without a known tag is drawn as the bare id.
  const { label, names = noNames } = targets[target];
  return {
    target: one("targetId", `Apply to ${label}`, names, {
      width: 190,
      hidden: target === "client",
      emptyCellText: "Select",
      render: target === "tag" ? (id: string) => (Tags.find(id) ? tagPills([id]) : id) : undefined,
    }),
    trigger: several("triggers", "Trigger", options.triggersFor(target), { emptyCellText: "Select trigger" }),
    childTemplates: several("childTemplateIds", "Children Templates", templateNames, {
      help: "Worfklow will be triggered if the trigger is 'Create Child' and any of the selected Children Template(s) are created.",
      hidden: target === "tag",
      emptyCellText: "All",
      // Ids stay in the record when the trigger changes; they are just not shown. With Edit alone
      // the cell reads N/A, and with Create Child and no ids it reads All.
      render: (ids, workflow, { column }) =>
        options.createsChild(workflow) ? column.textFor(ids, workflow) : <i className="grid-blank">N/A</i>,
    }),
    filter: restrictorColumn<Workflow>({ dataIndex: "restrictor" }),
  };
}

/**
 * Shared by the columns for messages, subjects and titles. The braces are plain text for the
 * reader: nothing is filled in here.
 */
const MESSAGE_HELP =
  "If not specified then the Vexo default message will be used. Supports the following place holder parameters: " +
  "{title} = form title; {template} = template name; {user} = the current user; {owners} = list of owner user " +
  "descriptions; {authorized} = description of last authorized user, {link} = form URL in Vexo";

function recipientColumns(options: WorkflowOptions) {
  const keysHelp = "Ids of template fields that contain users via the user-list, e.g. a or a.b";
  return {
    userTypes: several("recipients", "To User Types", namesOf(options.recipients)),
    userRoles: several("userRoleIds", "To User Roles", roleNames),
    users: several("userIds", "To Users", userDescriptions, { width: 230 }),
    userKeys: keys("userKeys", "To User Keys", options, keysHelp),
    message: line("message", "Message", { help: MESSAGE_HELP, width: 240 }),
  };
}

function emailColumns(options: WorkflowOptions) {
  const keysHelp = "Ids of template fields that contain email addresses, e.g. a or a.b";
  // Serves as both id and name in the Reply To list, so the cell stores the address itself and not
  // a user's id. Having a list also gives that cell its trigger button, which To and CC hide;
  // addresses outside the list can be typed in all three.
  const address = (user: { email?: string }) => user.email;
  return {
    to: entries("to", "To Email"),
    toKeys: keys("toKeys", "To Email Keys", options, keysHelp),
    cc: entries("cc", "CC Email"),
    ccKeys: keys("ccKeys", "CC Email Keys", options, keysHelp),
    replyTo: entries("replyTo", "Reply To", {
      help: "Receives replies from recipients or bounce notifications.",
      names: Names.of(UserProfiles, address, address),
      emptyCellText: "<defaults to contributors>",
    }),
    replyToKeys: keys("replyToKeys", "Reply To Keys", options, keysHelp),
    subject: line("subject", "Subject", { help: MESSAGE_HELP, width: 220 }),
    htmlMessage: line("message", "Message", {
      help: `Accepts html-formated text. ${MESSAGE_HELP}`,
      width: 300,
      cellWrap: true,
      // The text is a React child, so markup appears as its source: `<b>Hi</b>` shows the tags and
      // no bold type.
      render: (text: string | undefined) => <div className="workflow-message">{text}</div>,
    }),
    includePdf: { ...check("attachPdfPrint", "Include Pdf Print"), sortable: false },
    includeAttachments: { ...check("attachAll", "Include Attachments"), sortable: false },
  };
}

function taskColumns() {
  // The id is what the workflow stores, and the name is what the list shows.
  const types = Names.of(
    TaskEventTypes,
    (type) => type.id,
    (type) => type.name,
  );
  return {
    taskType: one("taskEventTypeId", "Task Type", types, {
      help: "The type of the created task.",
      // Three cases: a known type becomes a pill in its own colors, an empty cell asks for a
      // choice, and an id without a known type gives false, which React draws as nothing.
      render: (id: string | undefined) => {
        const type = TaskEventTypes.find(id);
        if (type) return pill(type.name, type.color, type.fontColor);
        return !id && <i className="grid-blank">Select task type</i>;
      },
      editor: { forceSelection: false },
    }),
    title: line("title", "Title", { help: MESSAGE_HELP, width: 220 }),
    startKey: line("startAtKey", "Start Date Key", {
      help: "Key of the template field that is the start date, e.g. a",
    }),
    startOffset: wholeNumber(
      "startAtOffsetDays",
      "Start Date Offset",
      "Number of days added to the start date, e.g. 7",
    ),
    dueKey: line("endAtKey", "Due Date Key", {
      help: "Key of the template field that is the due date, e.g. b",
    }),
    dueOffset: wholeNumber(
      "endAtOffsetDays",
      "Due Date Offset",
      "Number of days added to the due date, e.g. 7",
    ),
  };
}

/**
 * The values are the characters themselves. For Tab the value is one real tab, while its name
 * spells out a backslash and a t so that it can be read.
 */
const delimiters = new Names(() => [
  { value: ",", name: "Comma (,)" },
  { value: ";", name: "Semicolon (;)" },
  { value: "\t", name: "Tab (\\t)" },
  { value: "|", name: "Vertical Bar (|)" },
]);

/** What is sent to another system, and in which form. */
function exportColumns(target: TargetType, options: WorkflowOptions) {
  const mappings = Names.of(
    options.exportMappings,
    (mapping) => mapping.exportMappingId,
    (mapping) => mapping.name,
  );
  return {
    dataFormat: option("exportType", "Data Format", namesOf(options.exportTypes), {
      help: "Format payload data as\n- Structured data schema\n- Key-value list\n- Custom field mapping",
      emptyCellText: "Structured",
      width: 170,
    }),
    mapping: one("exportMappingId", "Custom Field Mapping", mappings, {
      help: "Field mapping to translate field names and structures during the export.",
      width: 180,
      // The mapping matters only for the data format "mapping". With another format the cell is
      // blank even if an id is stored, so that id shows again when the format is switched back.
      render: (id, workflow, { column }) => {
        if (workflow.get("exportType") !== "mapping") return "";
        return id ? column.textFor(id, workflow) : <i className="grid-blank">Select field mapping</i>;
      },
    }),
    exportFormat: option("exportFormat", "Export Format", namesOf(options.exportFormats), {
      help: "The output text formatting.",
      emptyCellText: "Json",
    }),
    delimiter: option("csvDelimiter", "Csv Delimiter", delimiters, {
      help: "Used for seperating values in the csv file.",
      // Likewise blank unless the row's export format is "csv"; a stored delimiter is kept but not
      // shown.
      render: (value, workflow) => (workflow.get("exportFormat") === "csv" ? delimiters.nameOf(value) : ""),
    }),
    descriptiveKeys: check(
      "descriptiveKeys",
      "Descriptive Keys",
      "Send the key's data name/alias instead of the short id.",
    ),
    attachFiles: check("attachFiles", "Attach Files", "Include downloadable urls for images and videos."),
    attachPdf: check("attachPdf", "Attach PDF", "Include downloadable urls for pdf exports."),
    pdfPages: pagesColumn(target),
  };
}

/** Each row offers the pages of its own template. */
function pagesColumn(target: TargetType): Column {
  // No names are given, since one list for the column can't fit rows with different templates.
  // Drawing and editing each ask `pagesOf` for the row at hand. Global and tag workflows have no
  // single template, so the column is hidden for them.
  return several("pdfPrintRangePageIds", "Pdf Pages", noNames, {
    help: "Define which pages get printed to pdf.",
    hidden: target !== "template",
    // Goes through the template's pages, not the ids, so the names keep the order of the template.
    // With pages p1 Cover and p2 Photos, the ids [p2, p1] give Cover, then Photos, on lines of
    // their own. An id that the template lacks is passed over. Only an empty list reads All: if
    // none of its ids is found, the cell is blank.
    render: (ids: unknown[], workflow) => {
      if (!ids.length) return <i className="grid-blank">All</i>;
      return pagesOf(workflow)
        .filter(({ value }) => ids.includes(value))
        .map(({ name }) => name)
        .join("\n");
    },
    editor: { store: undefined },
    // Runs for the row being edited, so the list follows its template. A row without a template
    // gets an empty list.
    prepareEditor: (field, workflow) => field.set({ items: pagesOf(workflow) }),
    validate: undefined,
  });
}

/** Where the other system is, and how it lets Vexo in. */
function serverColumns() {
  // Headers and credentials are lists, masked in the cell and while typed. The password is a
  // single text with the same dots and a password input, and its editor is told that it holds a
  // mask. The port takes whole numbers from 0 up, whereas the day offsets of tasks set no lower
  // limit. The certificate's help names the support address of the deployment, or "the support
  // desk" if that is empty.
  return {
    url: line("url", "Send to URL", {
      help: "Strongly recommended to use https://...",
      width: 260,
      emptyCellText: "Input url",
    }),
    appendFormId: check("appendFormId", "URL Report Id", "Append document id to url for HTTP POST."),
    entity: line("entity", "OData Entity", { help: "Formats url for OData" }),
    certificate: line("certThumbprint", "Cert Thumprint", {
      help: `Authentication by certificate. Open a ticket via ${deployment.supportEmail || "the support desk"}`,
    }),
    headers: secrets(
      "headers",
      "Headers",
      "Authentication or other required Headers, e.g. 'Authorization: Basic ...'",
    ),
    credentials: secrets(
      "credentials",
      "Credentials",
      "Authenticate via password-based authentication schemes such as basic, digest, NTLM, and Kerberos " +
        "authentication. 3-part list with username, password, domain.",
    ),
    server: line("server", "Server URL", { width: 220, emptyCellText: "Input url" }),
    port: wholeNumber("port", "Port Number", undefined, 0),
    username: line("username", "Username", { emptyCellText: "Input username" }),
    password: line("password", "Password", {
      emptyCellText: "Input password",
      toText: masked,
      editor: { holdsMask: true, ...hiddenInput },
    }),
  };
}

/** What is changed in the document itself. */
function documentColumns(options: WorkflowOptions) {
  const languages = Names.of(
    Languages,
    ({ code }) => code,
    ({ description }) => description,
  );
  // `language` edits the workflow's field "target", which has nothing to do with the grid's
  // target: that one is kept in `targetType` and `targetId`. One list of tags serves both
  // directions, and `unset` decides whether they are set or removed.
  return {
    fromField: key("from", "From Field", options),
    toField: key("to", "To Field", options),
    language: one("target", "Target Language", languages, { width: 240, editor: { forceSelection: false } }),
    unset: check("unset", "Remove", "Removes these tags instead of setting them."),
    tags: several("tagIds", "Tags", tagNames, {
      help: "These tags get added or removed.",
      width: 220,
      render: tagPills,
    }),
  };
}

/** Where else a workflow holds. */
function scopeColumns(target: TargetType, options: WorkflowOptions) {
  const modes = namesOf(options.sharingModes);
  // Only values that are numbers above zero are offered: 2 and "2" stay, while 0, -1, a word or a
  // missing value drop out.
  const environments = namesOf(options.environments, ({ value }) => Number(value) > 0);
  return {
    sharing: option("tenantSharingMode", "Share To\nPartners", modes, {
      help: "Make workflow available to partners when sharing templates.",
      hidden: true,
      readOnly: target === "client",
      // Replaces the text that `option` would make. An empty mode is not looked up at all, and it
      // shows the same dash as a mode without a name.
      toText: (mode) => (mode ? modes.nameOf(mode) : undefined) ?? "—",
    }),
    environments: several("environments", "Environments", environments, {
      help: "Copy workflows only to these environments.",
      emptyCellText: "All",
    }),
    isTest: check("isTest", "Testing", "Discard actions on fail and don't escalate to technical support."),
  };
}

/**
 * A cell without a value passes undefined, which counts as no tags.
 */
function tagPills(ids: readonly string[] = []) {
  // The background comes first, so pills of one color stand together, and names decide only among
  // equal colors. A blue B and a blue A come out as A, B, with a red tag after both or before
  // both.
  const order = ({ bgColor = "", color, name }: Tag) => `${bgColor} ${color} ${name}`;
  // An id without a known tag becomes an empty list, which `flatMap` drops. It also makes a new
  // array, so sorting leaves the order of the workflow's own ids alone.
  return ids
    .flatMap((id) => Tags.find(id) ?? [])
    .sort((a, b) => compareTexts(order(a), order(b)))
    .map((tag) => pill(tag.name, tag.bgColor, tag.color, tag.key));
}
