import type { ReactNode } from "react";
import { DATE_FORMAT, MOMENT_FORMAT, readDate } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { PictureOr } from "../../core/pictures/PictureOr";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { orderedTags, pillColors } from "../../data/documents/tagPills";
import { FormIO } from "../../data/remoteForms/FormIO";
import { distinctName } from "../../data/templates/distinctName";
import { findTemplate, templateIconOf } from "../../data/templates/findTemplate";
import { Glyph } from "../../ui/Glyph";
import { glyphOf, type IconName, storedIcon } from "../../ui/icons";
import { hasChat } from "./documentFacts";

// The parts of a row are plain functions: the grid's row observes what they read, and draws them as one.

/** What a press on a row can meet besides the row itself. */
export type RowPart = "tag" | "partner" | StatusIcon["part"];

interface StatusIcon {
  part: "access" | "watching" | "attachments" | "formgroups" | "chat" | "tasks" | "locked";
  glyph: IconName;
  label: string;
  isShown(form: AbstractForm): unknown;
}

const onServer = (holds: (form: FormIO) => unknown) => (form: AbstractForm) =>
  form instanceof FormIO && holds(form);

const statusIcons: readonly StatusIcon[] = [
  { part: "access", glyph: "users", label: "Access", isShown: onServer((form) => form.permitted.length) },
  { part: "watching", glyph: "eye", label: "Watching", isShown: onServer((form) => form.watching) },
  { part: "attachments", glyph: "paperclip", label: "Attachments", isShown: hasAttachments },
  { part: "formgroups", glyph: "hashtag", label: "Groups", isShown: (form) => form.formGroupIds.length },
  {
    part: "chat",
    glyph: "comment",
    label: "Chat",
    isShown: (form) => form.chatChannels.length && hasChat(form),
  },
  {
    part: "tasks",
    glyph: "calendar-check",
    label: "Tasks",
    isShown: (form) => form.hasTaskEvents || form.taskEventId,
  },
  {
    part: "locked",
    glyph: "lock",
    label: "Locked",
    isShown: onServer((form) => form.lockedBy || form.sync?.locked),
  },
];

/** The picture in front of a document; its template's icon where it has none, or the picture can't be loaded. */
export function Thumbnail({ form, src }: { form: AbstractForm; src: string | undefined }) {
  return (
    <span className="portal-thumbnail">
      <PictureOr src={src}>
        <Glyph className="icon" code={storedIcon(templateIconOf(form)) ?? "folder"} />
      </PictureOr>
    </span>
  );
}

/** The thumbnail of a document of the server, which scales it. */
export function thumbnailRenderer(form: FormIO): ReactNode {
  return <Thumbnail form={form} src={form.thumbnail && `${form.thumbnail}&w=60&h=60&quality=65&crop`} />;
}

/** The template's name, and under it the title behind the icons of the tags that have one. */
export function titleRenderer(form: AbstractForm): ReactNode {
  const template = findTemplate(form.templateId);
  const templateName = template ? distinctName(template) : form instanceof FormIO && form.templateName;
  return (
    <span className="portal-forms-title" data-tip={isInvalid(form) ? "Invalid fields" : undefined}>
      <small>{templateName}</small>
      {Object.entries(form.tagInfo).map(([tagId, { icon, name, bgColor }]) => {
        const code = storedIcon(icon);
        if (!code) return null;
        const style = { color: bgColor ?? undefined };
        return (
          <Glyph
            key={tagId}
            code={code}
            className="portal-grid-item-tag-icon"
            data-tip={name}
            style={style}
          />
        );
      })}
      {form.title}
    </span>
  );
}

/** The date and the tags at the left; the partner and the status icons at the right. */
export function rowBodyRenderer(form: AbstractForm): ReactNode {
  const partner = partnerText(form);
  const tags = orderedTags(form.tagInfo).filter(([, tag]) => !storedIcon(tag.icon));
  return (
    <span className="portal-forms-rowbody">
      <span className="left-items">
        <span className="pill timestamp">{sortDateText(form.sortDate)}</span>
        {tags.map(([tagId, tag]) => (
          <span key={tagId} className="pill tag" data-part="tag" data-tagid={tagId} style={pillColors(tag)}>
            {tag.name}
          </span>
        ))}
      </span>
      <span className="right-items">
        {partner && (
          <span className="pill partner" data-part="partner">
            {partner}
          </span>
        )}
        {statusIcons.filter(({ isShown }) => isShown(form)).map(statusIcon)}
      </span>
    </span>
  );
}

/** Only the device's copies are checked. */
export function isInvalid(form: AbstractForm): boolean {
  return form.get("valid") === false;
}

/** Empty for what is no date, and for the first and last years, by which servers mean none. */
function sortDateText(sortDate = ""): string {
  const date = readDate(sortDate);
  if (!date || date.getFullYear() <= 1 || date.getFullYear() >= 9999) return "";
  return formatDate(date, sortDate.includes("T") ? MOMENT_FORMAT : DATE_FORMAT);
}

function statusIcon({ part, glyph, label }: StatusIcon): ReactNode {
  return (
    <button
      key={part}
      type="button"
      tabIndex={-1}
      className={`glyph icon ${part}`}
      data-part={part}
      data-tip={label}
      aria-label={label}
    >
      {glyphOf(glyph)}
    </button>
  );
}

function partnerText({ partners, sync }: AbstractForm): string | undefined {
  if (partners.length > 1) return `${partners.length} Partners`;
  return partners.length ? String(partners[0].name ?? "") : sync?.name;
}

function hasAttachments({ attachments, templateId }: AbstractForm): boolean {
  return (
    attachments.some(({ deletedAt }) => !deletedAt) || Boolean(findTemplate(templateId)?.attachments.length)
  );
}
