import { newSecret } from "../session/secrets.ts";
import type { Store } from "../store/openStore.ts";
import { seedCompanies } from "./seedCompanies.ts";
import { seedUsers, setDemoPassword } from "./seedUsers.ts";

/** Fills an empty store with companies that look like real ones. Answers how to sign in. */
export async function prepareExamples(store: Store, givenPassword?: string): Promise<string> {
  const isNew = store.tenants.size === 0;
  if (isNew) seed(store);

  const password = givenPassword || (isNew && newSecret().slice(0, 12));
  if (password) await setDemoPassword(store, password);

  const names = "admin@vexo.example, inspector@vexo.example, service@vexo.example or admin@partner.example";
  if (givenPassword) return `Sign in as ${names} with the password in DEMO_PASSWORD.`;
  if (password) return `Sign in as ${names} with the password ${password} (shown only now).`;
  return `Sign in as ${names} with the password shown at the first start, or set DEMO_PASSWORD to a new one.`;
}

function seed(store: Store): void {
  const companies = seedCompanies(store);
  seedUsers(store, companies);
}
