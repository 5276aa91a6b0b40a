interface Attached {
  createdAt?: string | null;
  owner?: string;
  deletedAt?: string | null;
  deletedBy?: string | null;
}

const LONG_AGO = new Date(0).toISOString();

/** When others than a user have last attached files to a document, or deleted some: long ago where nobody has. */
export function attachedAt(attachments: readonly Attached[], userId: string | undefined): string {
  const times = attachments.flatMap(({ createdAt, owner, deletedAt, deletedBy }) => [
    (owner !== userId && createdAt) || "",
    (deletedBy !== userId && deletedAt) || "",
  ]);
  return [LONG_AGO, ...times].sort().at(-1) ?? LONG_AGO;
}
