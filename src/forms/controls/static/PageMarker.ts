import { registerType } from "../../../ui/Component";
import { DisplayField } from "../../../ui/fields/DisplayField";

/** Marks where a printed page shows its number. Whatever renders the pages fills it. */
export class PageNumber extends DisplayField {}

/** Marks where a printed page shows how many pages there are. */
export class PagesTotal extends DisplayField {}

registerType("pagenumber", PageNumber);
registerType("pagestotal", PagesTotal);
