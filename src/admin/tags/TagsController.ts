import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { showChangedTags, type TagInfos, tagInfosOf } from "../../data/remoteForms/changedTags";
import { Roles } from "../../data/roles/Roles";
import type { Tag } from "../../data/tags/Tag";
import { Tags } from "../../data/tags/Tags";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { askBeforeWithdrawing } from "../columns";
import { roleNames, templateNames, userEmails, userNames } from "../names";
import { RecordsController } from "../RecordsController";
import { tagColumns } from "./tagColumns";

/** Administrators define the company's tags. Every change is sent at once. */
export class TagsController extends RecordsController<Tag> {
  readonly grid = new RecordGrid({
    source: Tags,
    columns: tagColumns(() => this.open("vexo-tasks")),
    emptyText: "No tags.",
    isForeign: (tag) => tag.syncInjectOriginId,
    searchIn: (tag) => [
      tag.name,
      tag.group,
      ...tag.templateIds.map((id) => templateNames.nameOf(id)),
      ...tag.userRoleIds.map((id) => roleNames.nameOf(id)),
      ...tag.authorizations.flatMap((id) => [userEmails.nameOf(id), userNames.nameOf(id)]),
    ],
  });

  /** What documents showed of the tags before the window opened. */
  #before: TagInfos = {};

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.grid.events.on("beforeedit", (change) => mayRestrict(change) && askBeforeWithdrawing("tag", change));
    this.whenEnded(() => handOverTags(this.#before));
    void this.#load();
  }

  addTag = () => this.grid.addEmpty();

  removeTag = async () => {
    if (!this.grid.selected) return UI.ghostMsg("Select Tag.");
    await this.grid.deleteSelected(({ name }) => UI.confirmByName(`Delete Tag "${name}"?`, WARNING, name));
  };

  async #load(): Promise<void> {
    // The list may have been loaded hours ago: what colleagues have changed since is new to the documents, too.
    const known = Tags.isLoaded && tagInfosOf(Tags.records);
    if (await this.loadOrClose(UserProfiles, Roles, () => Tags.load()))
      this.#before = known || tagInfosOf(Tags.records);
  }
}

const WARNING =
  "WARNING: Deleting this tag will remove all references from existing documents.<br><br>" +
  "To proceed, enter the name of the tag:";

/** Roles and users say nothing about a tag that everybody may set. */
function mayRestrict({ record, field }: CellChange<Tag>): boolean {
  const isPointless = record.authorizeAll && (field === "userRoleIds" || field === "authorizations");
  if (isPointless) UI.ghostMsg("All users authorized.<br>Remove to make changes.");
  return !isPointless;
}

/** Documents and the embedded pages keep what they show of tags. */
async function handOverTags(before: TagInfos): Promise<void> {
  if (!Tags.isLoaded) return;
  const tags = await Tags.savedRecords();
  if (!Tags.isLoaded) return; // the user has left meanwhile
  void showChangedTags(before, tagInfosOf(tags));
  const layer = await ZaduVoz.getAppService();
  if (!Tags.isLoaded) return;
  layer
    .getTagService()
    .setTags(tags.map((tag) => ({ ...tag.getData(), tagId: tag.tagId, color: tag.color })));
}
