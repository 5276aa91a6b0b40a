import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { Roles } from "../../data/roles/Roles";
import type { Tag } from "../../data/tags/Tag";
import { Tags } from "../../data/tags/Tags";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { askBeforeWithdrawing } from "../columns";
import { mayLeave } from "../mayLeave";
import { roleNames, templateNames, userEmails, userNames } from "../names";
import { tagColumns } from "./tagColumns";

/** Administrators define the company's tags. Every change is sent at once. */
export class TagsController extends ViewController {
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

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.grid.events.on("beforeedit", (change) => mayRestrict(change) && askBeforeWithdrawing("tag", change));
    this.whenEnded(handOverTags);
    // The list may have been loaded hours ago.
    void this.loadOrClose(UserProfiles, Roles, () => Tags.load());
  }

  override mayClose(): Promise<boolean> {
    return mayLeave(this.grid);
  }

  addTag = () => this.grid.addEmpty();

  removeTag = async () => {
    if (!this.grid.selected) return UI.ghostMsg("Select Tag.");
    await this.grid.deleteSelected(({ name }) => UI.confirmByName(`Delete Tag "${name}"?`, WARNING, name));
  };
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

/** The embedded pages keep a list of their own. */
async function handOverTags(): Promise<void> {
  if (!Tags.isLoaded) return;
  const [tags, layer] = await Promise.all([Tags.savedRecords(), ZaduVoz.getAppService()]);
  layer
    .getTagService()
    .setTags(tags.map((tag) => ({ ...tag.getData(), tagId: tag.tagId, color: tag.color })));
}
