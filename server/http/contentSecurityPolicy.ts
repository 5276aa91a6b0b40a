/**
 * What the page may load and run. CONTENT_HOSTS names further hosts, separated by blanks: those of the file
 * storage, the map service and the embedded reports.
 */
export function contentSecurityPolicy(hosts = process.env.CONTENT_HOSTS ?? ""): string {
  const sources = {
    "default-src": "'self'",
    "script-src": `'self' ${hosts}`,
    "style-src": `'self' 'unsafe-inline' ${hosts}`,
    "img-src": `'self' blob: data: ${hosts}`,
    "media-src": `'self' blob: data: ${hosts}`,
    "font-src": "'self' data:",
    "frame-src": `'self' ${hosts}`,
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
