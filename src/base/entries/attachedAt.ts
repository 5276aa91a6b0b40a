interface Attached {
  createdAt?: string | null;
  deletedAt?: string | null;
}

const LONG_AGO = new Date(0).toISOString();

/** When attachments last came or went: long ago where there are none. */
export function attachedAt(attachments: readonly Attached[]): string {
  const times = attachments.flatMap(({ createdAt, deletedAt }) => [createdAt ?? "", deletedAt ?? ""]);
  return [LONG_AGO, ...times].sort().at(-1) ?? LONG_AGO;
}
