/*
 * Fills the store on the first start, sets the example users' password where there is one to set,
 * and returns a sentence on how to sign in. The seeding functions run in a chain: each returns the
 * records that later ones refer to, from companies through roles and users to templates and
 * documents. Later starts leave the data alone and at most change the password.
 */
import { newSecret } from "../base/secrets.ts";
import type { FileStore } from "../http/openFileStore.ts";
import type { Store } from "../store/openStore.ts";
import { seedArchive } from "./seedArchive.ts";
import { seedCatalog } from "./seedCatalog.ts";
import { seedChat } from "./seedChat.ts";
import { seedCompanies } from "./seedCompanies.ts";
import { seedForms } from "./seedForms.ts";
import { seedFreelancer } from "./seedFreelancer.ts";
import { seedLaboratory } from "./seedLaboratory.ts";
import { seedLists } from "./seedLists.ts";
import { seedOrderBooks } from "./seedOrderBooks.ts";
import { seedFilters, seedOwnSettings } from "./seedOwnSettings.ts";
import { seedPartners } from "./seedPartners.ts";
import { seedReports } from "./seedReports.ts";
import { seedRoles } from "./seedRoles.ts";
import { seedSpreadsheets } from "./seedSpreadsheets.ts";
import { seedTasks } from "./seedTasks.ts";
import { seedTemplates } from "./seedTemplates.ts";
import { exampleUsers, seedUsers, setDemoPassword } from "./seedUsers.ts";
import { seedWorkflows } from "./seedWorkflows.ts";

export interface ExampleOptions {
  /** The example users' password; when not given, the first start makes one. */
  demoPassword?: string;
  /** Leaves the bulk of the example documents out: for tests that count documents, and want a quick start. */
  fewExamples?: boolean;
}

/** Fills an empty store with companies that look like real ones. Returns how to sign in. */
export async function prepareExamples(
  store: Store,
  files: FileStore,
  { demoPassword: givenPassword, fewExamples = false }: ExampleOptions,
): Promise<string> {
  // Must be read before seeding, which adds tenants. A store with even one tenant counts as filled
  // and is not seeded again.
  const isNew = store.tenants.size === 0;
  if (isNew) await seed(store, files, fewExamples);

  // A given password is set at every start, a made one of at most 12 characters only at the first.
  // On a later start without a given one this is false, and the password set earlier stays in
  // force.
  const password = givenPassword || (isNew && newSecret().slice(0, 12));
  if (password) await setDemoPassword(store, password);

  const names = new Intl.ListFormat("en-GB", { type: "disjunction" }).format(exampleUsers);
  // A given password is only referred to by its setting; a made one is spelled out, since this
  // sentence is the one place that shows it.
  if (givenPassword) return `Sign in as ${names} with the password in DEMO_PASSWORD.`;
  if (password) return `Sign in as ${names} with the password ${password} (shown only now).`;
  return `Sign in as ${names} with the password shown at the first start, or set DEMO_PASSWORD to a new one.`;
}

/**
 * The order matters: roles need the companies, users need both, and the documents need users,
 * templates and catalog. A step that takes an earlier result cannot move above it, and the
 * asynchronous ones are awaited so that the next starts on a complete store.
 */
async function seed(store: Store, files: FileStore, fewExamples: boolean): Promise<void> {
  const companies = seedCompanies(store);
  const roles = seedRoles(store, companies);
  const users = seedUsers(store, companies, roles);
  const catalog = seedCatalog(store, companies, roles, users);
  const lists = seedLists(store, companies);
  const templates = seedTemplates(store, companies, lists, roles);
  await seedForms(store, files, companies, users, templates, catalog);
  seedOrderBooks(store, companies, users, lists, templates.inspection);
  seedTasks(store, companies, users, templates);
  seedWorkflows(store, templates.inspection, roles, catalog);
  if (!fewExamples) await seedLaboratory(store, files, companies, users, templates.inspection);
  if (!fewExamples) await seedArchive(store, files, companies, users, catalog);
  if (!fewExamples) seedChat(store, companies);
  if (!fewExamples) seedPartners(store, companies, templates.inspection);
  if (!fewExamples) seedFreelancer(store, users, templates);
  seedSpreadsheets(store, users, templates);
  await seedReports(store, files, users, roles);
  if (!fewExamples) seedOwnSettings(store, users, templates);
  seedFilters(store, users, templates, catalog);
}
