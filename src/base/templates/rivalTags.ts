/** As much of a tag as says which others a document can't have beside it. */
interface GroupedTag {
  tagId?: string;
  name?: string;
  group?: string | null;
  /** The company whose tag it is. */
  tenantId?: string;
}

/** Of the tags of a company's group, a document has one at most: returns those in whose place a new one comes. */
export function rivalsOf<T extends GroupedTag>(
  { tagId, group, tenantId }: GroupedTag,
  present: readonly T[],
): T[] {
  const isSameGroup = (other: T) => other.group === group && (other.tenantId ?? tenantId) === tenantId;
  return group ? present.filter((other) => other.tagId !== tagId && isSameGroup(other)) : [];
}

/** Says why a tag isn't set: its user may not take off the one that stands in the way. */
export function standsInWay(rival: GroupedTag, { name }: GroupedTag): string {
  return `"${name}" wasn't set: the document has "${rival.name}", which you may not remove.`;
}
