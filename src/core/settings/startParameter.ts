const start = new URL(globalThis.location?.href ?? "http://localhost");

/** A parameter of the address that the page was opened with. */
export function startParameter(name: string): string | undefined {
  return start.searchParams.get(name) ?? undefined;
}

/** Whether the page was opened to set a new password. */
export function opensForNewPassword(): boolean {
  return Boolean(startParameter("userId") && startParameter("token"));
}
