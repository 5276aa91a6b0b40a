import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import { inject } from "vitest";
import { browserArguments, browserPath } from "../scripts/browser.ts";
import type { AnswerOrder } from "../server/routes/orderedAnswers.ts";
import { type RunningServer, startServer } from "../server/startServer.ts";

export const PASSWORD = "correct horse";

export interface Vexo {
  address: string;
  browser: Browser;
  /** A device of its own: nothing stored, nobody signed in. */
  newDevice(size?: { width: number; height: number }): Promise<BrowserContext>;
  /** Decides how the server answers the next requests that fit. */
  order(...answers: AnswerOrder[]): Promise<void>;
  /** The text of the first mail that the server has sent to an address; nothing while there is none. */
  mailTo(address: string): Promise<string | undefined>;
  /** Stops the server, as a lost connection would; `startAgain` brings it back at the same address. */
  stopServer(): Promise<void>;
  startAgain(): Promise<void>;
  end(): Promise<void>;
}

/** The built application in a real browser against a server of its own. */
export async function openVexo(
  moreArguments: readonly string[] = [],
  webFolder = inject("webFolder"),
): Promise<Vexo> {
  const dataFolder = await mkdtemp(join(tmpdir(), "vexo-data-"));
  const start = (port: number): Promise<RunningServer> =>
    startServer({
      port,
      dataFolder,
      webFolder,
      testMode: true,
      demoPassword: PASSWORD,
      log: () => undefined,
    });
  let server = await start(0);
  const { address } = server;
  const browser = await chromium.launch({
    executablePath: browserPath(),
    args: [...browserArguments, ...moreArguments],
  });

  return {
    address,
    browser,
    newDevice: (viewport = { width: 1280, height: 800 }) =>
      browser.newContext({ viewport, baseURL: address }),
    async order(...answers) {
      const body = JSON.stringify(answers);
      const headers = { "content-type": "application/json" };
      await fetch(`${address}/api/test/answers`, { method: "POST", headers, body });
    },
    async mailTo(recipient) {
      const outbox = join(dataFolder, "outbox");
      const names = (await readdir(outbox).catch(() => [])).filter((name) => name.endsWith(".txt"));
      const mails = await Promise.all(names.map((name) => readFile(join(outbox, name), "utf8")));
      return mails.find((mail) => mail.startsWith(`To: ${recipient}`));
    },
    stopServer: () => server.stop(),
    async startAgain() {
      server = await start(Number(new URL(address).port));
    },
    async end() {
      await browser.close();
      await server.stop();
      await rm(dataFolder, { recursive: true, force: true });
    },
  };
}

/** Opens the application and signs in through its window. */
export async function signIn(device: BrowserContext, userName = "admin@vexo.example"): Promise<Page> {
  const page = await device.newPage();
  await page.goto("/");
  await enterCredentials(page, userName);
  return page;
}

/** Fills in and sends the sign-in window. */
export async function enterCredentials(page: Page, userName: string): Promise<void> {
  await page.getByLabel("Email").fill(userName);
  await page.getByLabel("Password").fill(PASSWORD);
  await page.getByLabel("Password").press("Enter");
  await page.getByLabel("Email").waitFor({ state: "hidden" });
}

/** Chooses from the user's own menu. */
export async function chooseForAccount(
  page: Page,
  entry: "Switch Account" | "My Settings" | "Sign Out",
): Promise<void> {
  await page.getByRole("button", { name: "User menu" }).click();
  await page.getByRole("menuitem", { name: entry }).click();
}

/** Makes a new document of a template, with one of its sets of first values where it has several. */
export async function newDocument(page: Page, template: string, dataSet?: string): Promise<void> {
  await page.getByRole("button", { name: "New", exact: true }).click();
  const dialog = page.getByRole("dialog", { name: "Create New" });
  const createForm = page.getByRole("menuitem", { name: "Create new form" }); // where tasks can be made, too
  await dialog.or(createForm).waitFor();
  if (await createForm.isVisible()) await createForm.click();
  await dialog.getByRole("searchbox").fill(template);
  await dialog.getByText(template, { exact: true }).click();
  if (dataSet) {
    await dialog.getByPlaceholder("Select Type").click();
    await page.getByRole("option", { name: dataSet }).click();
  }
  await dialog.getByRole("button", { name: `Create ${template}` }).click();
}

/** Searches the server's documents, and opens the oldest whose title holds the text, to be read. */
export async function openDocument(page: Page, title: string): Promise<void> {
  const answered = page.waitForResponse(
    (response) => new URL(response.url()).searchParams.get("search") === title,
  );
  await page.getByLabel("Search documents").fill(title);
  await page.keyboard.press("Enter");
  await answered;
  await page.getByRole("treegrid", { name: "Documents" }).getByText(title).last().click();
}
