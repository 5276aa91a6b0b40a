import { html } from "../../base/text/html";
import { deployment } from "./deployment";

/** The support site's address as a link, to be put into a message. */
export function supportLink(): string {
  const address = deployment.supportUrl;
  return html`<a href="${address}" target="_blank">${address}</a>`;
}
