import { Slice } from "./Slice";

/** The user's record of the main layer, as far as this one reads it. */
export interface EmbeddedUser {
  tenantId?: string;
  partnerId?: string;
  userId?: string;
  roles?: readonly string[];
  locale?: string;
  /** End of the session; 0 after a sign-out. */
  timeout?: number | string;
  [field: string]: unknown;
}

export class CurrentUserSlice extends Slice<{ user?: EmbeddedUser }> {
  constructor() {
    super({ user: undefined });
  }

  setUser(user: EmbeddedUser | undefined): void {
    this.update({ user });
  }
}
