/** Whether work has failed since the disk takes nothing more. */
export function isDiskFull(error: unknown): boolean {
  const { code, cause } = Object(error);
  return /^(SQLITE_FULL|SQLITE_IOERR|ENOSPC|EDQUOT)/.test(code) || (cause !== undefined && isDiskFull(cause));
}
