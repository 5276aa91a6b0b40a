import { encodeHtml } from "../../base/text/encodeHtml";
import { deployment } from "./deployment";

/** The support site's address as a link, to be put into a message. */
export function supportLink(): string {
  const address = encodeHtml(deployment.supportUrl);
  return `<a href="${address}" target="_blank">${address}</a>`;
}
