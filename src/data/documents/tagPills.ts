import { textColor } from "../../base/colors/textColor";
import { compareTexts } from "../../base/text/compareTexts";
import { encodeHtml } from "../../base/text/encodeHtml";

/** What a document shows of a tag that is attached to it. */
export interface TagInfo {
  name: string;
  /** Of the tags of one group, a document has one at most. */
  group?: string | null;
  bgColor?: string | null;
  icon?: string | null;
}

const COLOUR = /^[#\w(),.%\s/-]+$/;

/** The markup of a document's tags. Those with an icon are left out unless asked for. */
export function tagPills(tags: Readonly<Record<string, TagInfo>>, withIcons: boolean): string {
  return Object.entries(tags)
    .filter(([, tag]) => withIcons || !tag.icon)
    .sort(([, a], [, b]) => compareTags(a, b))
    .map(([tagId, tag]) => pill(tagId, tag))
    .join("");
}

/** By group, tags without one last; then by name. */
function compareTags(a: TagInfo, b: TagInfo): number {
  const [ours, theirs] = [a.group ?? "", b.group ?? ""];
  if (ours === theirs) return compareTexts(a.name, b.name);
  if (!ours || !theirs) return ours ? -1 : 1;
  return compareTexts(ours, theirs);
}

function pill(tagId: string, { name, bgColor }: TagInfo): string {
  const background = bgColor && COLOUR.test(bgColor) ? bgColor : "#FFF";
  const style = `background-color:${background};color:${textColor(background)}`;
  return `<div data-tagId="${encodeHtml(tagId)}" class="pill tag" style="${style}">${encodeHtml(name)}</div>`;
}
