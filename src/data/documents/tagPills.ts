import { textColor } from "../../base/colors/textColor";
import { compareTexts } from "../../base/text/compareTexts";
import { html } from "../../base/text/html";
import type { Tag } from "../tags/Tag";

/** What a document shows of a tag that is attached to it. */
export interface TagInfo {
  name: string;
  /** The company whose tag it is. */
  tenantId?: string;
  /** Of the tags of one group, a document has one at most. */
  group?: string | null;
  /** It goes with the next edit. */
  clearOnEdit?: boolean;
  bgColor?: string | null;
  icon?: string | null;
  /** The name of the user who set it on this device, until the document is sent. */
  taggedHereBy?: string;
}

/** What a document keeps of a tag, to show it. */
export function tagInfoOf({
  name = "",
  tenantId,
  group,
  clearOnEdit,
  bgColor,
  color,
  icon,
}: Tag): TagInfo & { color: string } {
  return { name, tenantId, group, clearOnEdit, bgColor, color, icon };
}

const COLOUR = /^[#\w(),.%\s/-]+$/;

type Tags = Readonly<Record<string, TagInfo>>;

/** The markup of a document's tags. Those with an icon are left out unless asked for. */
export function tagPills(tags: Tags, withIcons: boolean): string {
  return orderedTags(tags)
    .filter(([, tag]) => withIcons || !tag.icon)
    .map(([tagId, tag]) => pill(tagId, tag))
    .join("");
}

/** A document's tags with their ids, in the order in which they are shown. */
export function orderedTags(tags: Tags): [tagId: string, tag: TagInfo][] {
  return Object.entries(tags).sort(([, a], [, b]) => compareTags(a, b));
}

/** The colours of a tag's pill. */
export function pillColors({ bgColor }: TagInfo): { backgroundColor: string; color: string } {
  const backgroundColor = bgColor && COLOUR.test(bgColor) ? bgColor : "#FFF";
  return { backgroundColor, color: textColor(backgroundColor) };
}

/** By group, tags without one last; then by name. */
function compareTags(a: TagInfo, b: TagInfo): number {
  const [ours, theirs] = [a.group ?? "", b.group ?? ""];
  if (ours === theirs) return compareTexts(a.name, b.name);
  if (!ours || !theirs) return ours ? -1 : 1;
  return compareTexts(ours, theirs);
}

function pill(tagId: string, tag: TagInfo): string {
  const { backgroundColor, color } = pillColors(tag);
  const style = `background-color:${backgroundColor};color:${color}`;
  return html`<div data-tagId="${tagId}" class="pill tag" style="${style}">${tag.name}</div>`;
}
