import type { Server } from "../http/Server.ts";
import type { Tenant, User } from "../records/records.ts";

/**
 * Who has an account already gets no second one by an invitation. The link in this mail opens the window in which customer
 * service connects the user's own company with the one that has invited them, and nothing for others.
 */
export async function sendConnectingLink(
  { address, sendMail }: Server,
  { userName, tenantId }: User,
  invited: Tenant,
  origin?: Tenant,
): Promise<void> {
  const query = new URLSearchParams({
    createaccount: JSON.stringify({ name: tenantId, originTenantId: origin?.tenantId }),
  });
  await sendMail({
    to: [userName],
    subject: "You are invited to Vexo",
    text: `${newsFor(invited, origin)}

Your address has an account already, so you got no second one. Customer service can connect your company with theirs: please forward this mail to them.

For customer service: ${address()}/?${query}`,
  });
}

export function newsFor(invited: Tenant, origin?: Tenant): string {
  return `${origin?.name ?? "Customer service"} has invited ${invited.name} to Vexo.`;
}
