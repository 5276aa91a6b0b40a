/**
 * What the page may load and run. Further hosts are named, separated by blanks, in CONTENT_HOSTS (the file storage),
 * MAP_HOSTS and REPORT_HOSTS. Only the map service may run code in the page.
 */
export function contentSecurityPolicy(): string {
  const { CONTENT_HOSTS: files = "", MAP_HOSTS: maps = "", REPORT_HOSTS: reports = "" } = process.env;
  const sources = {
    "default-src": "'self'",
    "script-src": `'self' ${maps}`,
    "style-src": `'self' 'unsafe-inline' ${maps}`,
    // Data views show pictures from wherever their documents say.
    "img-src": `'self' blob: data: https: ${files} ${maps}`,
    "media-src": `'self' blob: data: ${files}`,
    "font-src": "'self' data:",
    "frame-src": `'self' ${reports}`,
    "worker-src": "'self'",
    // Label printers answer at addresses of their own in the local network.
    "connect-src": "* blob: data:",
    "object-src": "'none'",
    "base-uri": "'self'",
    "form-action": "'self'",
  };
  return Object.entries(sources)
    .map(([what, from]) => `${what} ${from.trim()}`)
    .join("; ");
}
