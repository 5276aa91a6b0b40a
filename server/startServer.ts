import { join } from "node:path";
import fastifyCompress from "@fastify/compress";
import fastifyCookie from "@fastify/cookie";
import fastifyMultipart from "@fastify/multipart";
import fastifyWebsocket from "@fastify/websocket";
import Fastify from "fastify";
import { customPageFrame } from "../src/base/page/customPageFrame.ts";
import { resumeHandingOn } from "./forms/handOn.ts";
import { removeLostMarks } from "./forms/removeMark.ts";
import { resumeFollowing } from "./forms/resumeFollowing.ts";
import { answerErrors } from "./http/answerErrors.ts";
import { openFileStore } from "./http/openFileStore.ts";
import { readJson } from "./http/readJson.ts";
import type { Server } from "./http/Server.ts";
import { customPageHeaders, securityHeaders } from "./http/securityHeaders.ts";
import { serveApplication } from "./http/serveApplication.ts";
import { openOutbox } from "./openOutbox.ts";
import { helpTests } from "./routes/helpTests.ts";
import { serveApi } from "./routes/serveApi.ts";
import { type ExampleOptions, prepareExamples } from "./seed/prepareExamples.ts";
import { limitInvitations } from "./session/limitInvitations.ts";
import { configuredDirectory } from "./session/microsoft.ts";
import { Vault } from "./session/Vault.ts";
import { explainDamage } from "./store/claimFolder.ts";
import { openStore, type Store } from "./store/openStore.ts";
import { HoldUps } from "./watch/HoldUps.ts";

/** In bytes, with a request's headers: a list of documents can name thousands. */
const LONGEST_ADDRESS = 256 * 1024;

export interface ServerOptions extends ExampleOptions {
  /** 0 takes a free one. */
  port: number;
  dataFolder: string;
  /** The built application; without it only the API is served. */
  webFolder?: string;
  /** Where users find the server, as mails name it, without a last slash. Its local address when not given. */
  publicAddress?: string;
  /** Lets tests order answers. */
  testMode?: boolean;
  /** Whether the process ends when a request holds everybody up. */
  isWatched?: boolean;
  log?(line: string): void;
}

export interface RunningServer {
  address: string;
  /** Resolves when the data folder is free again. */
  stop(): Promise<void>;
}

export async function startServer(options: ServerOptions): Promise<RunningServer> {
  let store: Store | undefined;
  try {
    store = await openStore(options.dataFolder);
    return await serve(store, options);
  } catch (error) {
    await store?.close();
    throw explainDamage(error, options.dataFolder);
  }
}

async function serve(store: Store, options: ServerOptions): Promise<RunningServer> {
  const { port, dataFolder, webFolder, publicAddress, testMode, isWatched, log = console.log } = options;
  const heldUp = join(dataFolder, "heldUp");
  const files = openFileStore(join(dataFolder, "files"), store);
  const howToSignIn = await store.transaction(() => prepareExamples(store, files, options));
  await store.transaction(() => {
    removeLostMarks(store);
    resumeHandingOn(store);
    resumeFollowing(store);
    store.afterCommit(() => store.forms.texts.indexTheRest());
  });

  const app = Fastify({
    routerOptions: { ignoreTrailingSlash: true, maxParamLength: 200 },
    http: { maxHeaderSize: LONGEST_ADDRESS },
    forceCloseConnections: true,
    trustProxy: "loopback", // it says who asks, and whether by https
  });
  const localAddress = () => `http://localhost:${new URL(app.listeningOrigin).port}`;
  const server: Server = {
    store,
    files,
    vault: new Vault(join(dataFolder, "vault.key")),
    address: () => publicAddress ?? localAddress(),
    sendMail: openOutbox(join(dataFolder, "outbox"), store, log),
    checkIdToken: configuredDirectory(),
    holdUps: new HoldUps(heldUp),
    countInvited: limitInvitations(store),
  };
  app.addHook("onRequest", async ({ url }, reply) => {
    reply.headers(url === customPageFrame.path ? customPageHeaders : securityHeaders);
  });
  await app.register(fastifyCompress);
  await app.register(fastifyCookie);
  await app.register(fastifyMultipart);
  await app.register(fastifyWebsocket, {
    options: { maxPayload: 256 * 1024 },
    // A browser that has gone away would keep the server from stopping.
    async preClose() {
      for (const socket of app.websocketServer.clients) socket.terminate();
    },
  });
  answerErrors(app);
  readJson(app);
  if (testMode) await helpTests(app, server);
  if (webFolder) await serveApplication(app, webFolder);
  await app.register(async (api) => serveApi(api, server), { prefix: "/api" });

  try {
    await app.listen({ port, host: "localhost" });
    log(`Vexo runs at ${localAddress()}`);
    if (isWatched) store.watch.start(heldUp);
  } finally {
    log(howToSignIn); // a new password is shown only now, even if the port is taken
  }

  return {
    address: localAddress(),
    async stop() {
      await app.close();
      await store.close();
    },
  };
}
