import { customPageFrame } from "../../src/base/page/customPageFrame.ts";
import { contentSecurityPolicy } from "./contentSecurityPolicy.ts";

/** What the browser may do with the page and everything in it. */
export const securityHeaders = {
  "content-security-policy": `${contentSecurityPolicy()}; frame-ancestors 'self'`,
  "x-content-type-options": "nosniff",
  "referrer-policy": "same-origin",
};

/** A company's own page may run what it likes, but only in a sandbox that Vexo frames. */
export const customPageHeaders = {
  ...securityHeaders,
  "content-security-policy": `sandbox ${customPageFrame.sandbox}; frame-ancestors 'self'`,
};
