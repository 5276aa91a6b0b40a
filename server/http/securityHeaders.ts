import { contentSecurityPolicy } from "./contentSecurityPolicy.ts";

/** What the browser may do with the page and everything in it. */
export const securityHeaders = {
  "content-security-policy": `${contentSecurityPolicy()}; frame-ancestors 'self'`,
  "x-content-type-options": "nosniff",
  "referrer-policy": "same-origin",
};
