/*
 * Pairs ids with the texts that stand for them, for roles, tags, templates and users. The three
 * for users read the same UserProfiles and differ only in the text they give.
 */
import { Roles } from "../data/roles/Roles";
import { Tags } from "../data/tags/Tags";
import { distinctName, distinctRoleName, distinctTagName } from "../data/templates/distinctName";
import { Templates } from "../data/templates/Templates";
import { nameAndEmail } from "../data/users/describeUser";
import { UserProfiles } from "../data/users/UserProfiles";
import { Names } from "../ui/grid/columns/Names";

// What the ids in the administrators' grids stand for. Only what the server has is offered.

const id = (record: { getId(): string | undefined }) => record.getId();
const name = (record: { name?: string }) => record.name;

export const roleNames = Names.of(Roles, id, distinctRoleName);
export const tagNames = Names.of(Tags, id, distinctTagName);
/**
 * Keyed by templateId, where the other lookups use getId(): a value looked up here has to be a
 * template's templateId.
 */
export const templateNames = Names.of(Templates, (template) => template.templateId, distinctName);
export const userNames = Names.of(UserProfiles, id, name);
export const userDescriptions = Names.of(UserProfiles, id, nameAndEmail);
export const userEmails = Names.of(UserProfiles, id, (user) => user.email);
