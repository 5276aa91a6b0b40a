export interface InvitedUser {
  email: string;
  name: string;
  roles: string[];
  originTemplatesRoleIds?: string[];
}

/** An organization as an invitation link carries it. */
export type TenantData = {
  /** Or the id of an organization that exists already. */
  name?: string;
  shortName?: string;
  codeName?: string;
  address?: string;
  country?: string;
  phone?: string;
  category?: string;
  tier?: number;
  originTemplateIds?: string[];
  users?: InvitedUser[];
  defaultTemplateMatches?: string[];
  /** The company that it becomes a partner of. */
  originTenantId?: string;
};

export function invitationLink(tenant: TenantData): string {
  return `${location.origin}/?createaccount=${encodeURIComponent(JSON.stringify(tenant))}`;
}

/** Anybody can write a link: only what an invitation holds is taken from it, and only in its own type. */
export function readInvitation(sent: object): TenantData {
  const text = (member: string, from = sent) => texts([Reflect.get(from, member)]).at(0);
  const list = (member: string, from = sent) => texts(Reflect.get(from, member));
  const [tier, users] = [Reflect.get(sent, "tier"), Reflect.get(sent, "users")];
  return {
    name: text("name"),
    shortName: text("shortName"),
    codeName: text("codeName"),
    address: text("address"),
    country: text("country"),
    phone: text("phone"),
    category: text("category"),
    tier: typeof tier === "number" ? tier : undefined,
    originTemplateIds: list("originTemplateIds"),
    users: (Array.isArray(users) ? users : []).map(Object).map((user) => ({
      email: text("email", user) ?? "",
      name: text("name", user) ?? "",
      roles: list("roles", user),
      originTemplatesRoleIds: list("originTemplatesRoleIds", user),
    })),
    defaultTemplateMatches: list("defaultTemplateMatches"),
    originTenantId: text("originTenantId"),
  };
}

function texts(values: unknown): string[] {
  return Array.isArray(values) ? values.filter((value) => typeof value === "string") : [];
}
