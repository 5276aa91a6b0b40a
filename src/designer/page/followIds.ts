import {
  groupIds,
  type KnownId,
  type MovedKeys,
  movedKeys,
  withoutReplaced,
} from "../../base/templates/movedKeys";

interface Followed {
  /** Where to look for what names a component; nothing when all have kept their ids. */
  moved?: MovedKeys;
  /** What components are known by that have no id of their own now. */
  lastIds: KnownId[];
}

/**
 * Follows the components of a template from one id to the next. Designers exchange two keys one after the other, and cut a
 * field before they paste it elsewhere: a component that has no id of its own meanwhile stays known by its last one, until
 * that is given to another in its stead.
 */
export function followIds(
  lastIds: readonly KnownId[] = [],
  before: readonly KnownId[],
  after: readonly KnownId[],
): Followed {
  const [waiting, taken] = bothWays(lastIds);
  const owners = groupIds(after, "id", "itemId");
  const known = withoutReplaced([...lastIds, ...before.filter(({ id }) => !taken.has(id))], after);
  // What came with the id of another component isn't meant by anything that names this.
  const [strangers] = bothWays(before.filter(({ itemId, id }) => taken.has(id) && !waiting.has(itemId)));
  const moved = movedKeys(
    known,
    after.filter(({ itemId, id }) => !strangers.get(itemId)?.includes(id)),
  );
  const isOwn = ({ itemId, id }: KnownId) => owners.get(id)?.every((owner) => owner === itemId) ?? false;
  return {
    moved,
    lastIds: known
      .map(({ itemId, id }) => ({ itemId, id: moved?.get(id) ?? id }))
      .filter((each) => !isOwn(each)),
  };
}

function bothWays(ids: readonly KnownId[]) {
  return [groupIds(ids, "itemId", "id"), groupIds(ids, "id", "itemId")] as const;
}
