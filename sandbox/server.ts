/*
 * Runs one local HTTP server that plays all the outside services the studio calls. A single
 * context object carries the shared state to every group of routes. A request passes through the
 * cross-origin headers, a possible fault, the reading of its body and its handler; then state is
 * saved and the reply sent. The port has to be open first, because the address goes into the
 * journals, the context and the returned configuration.
 */
import { createServer } from 'node:http';
import { dirname, join } from 'node:path';
import type { Installation } from '@/host/installation';
import { openObjectStore } from './cloud/objects';
import { type Cloud, openCloud } from './cloud/state';
import type { SandboxContext } from './context';
import { createFaults, type Fault, playFault } from './faults';
import { openJournal } from './journal';
import { openMarket } from './market/records';
import { createMediaShelf } from './media/shelf';
import { createTextModels } from './models/textAnswer';
import { openPort } from './port';
import { Refusal } from './refusal';
import { createRouter, json, readRequest, send } from './router';
import { routes } from './routes';
import { sandboxSigningSecret } from './signature';
import { adminNow } from './site/adminAccess';
import { giveBack } from './site/billing';
import { openSite } from './site/siteFile';
import type { SiteState } from './site/state';
import { serveSockets } from './sockets';
import { createStorageGrants } from './storage/grants';
import { createSubmissions } from './submissions';
import { createTaskBook } from './tasks';
import { startWebBackEnd, type WebBackEnd, type WebOptions } from './web/server';
import { depthModelFacts } from './workbenches/modelFiles';

export interface Sandbox {
  /**
   * The port that was really opened, which can differ from the one asked for.
   */
  port: number;
  address: string;
  /** The configuration with which the studio uses this sandbox as its outside services. */
  installation: Installation;
  /** The account site's state, for tests to look into and to change. */
  site: SiteState;
  /**
   * The same object that the routes work on, not a snapshot.
   */
  cloud: Cloud;
  /** Serves the browser edition on a second port, over the same accounts and clouds. */
  serveWeb(options: WebOptions): Promise<WebBackEnd>;
  /**
   * Resolves once the server has closed and its connections have ended.
   */
  stop(): Promise<void>;
}

const crossOrigin = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, POST, PUT, DELETE, OPTIONS, HEAD',
  'access-control-expose-headers': '*',
  'access-control-max-age': '600',
};

export interface SandboxOptions {
  port?: number;
  /** Keeps accounts and logins from one start to the next; the accounts' clouds are kept beside it. */
  siteFile?: string;
  /** How long a video task takes. */
  taskSeconds?: number;
  /** The longest side of the pictures and films that are made. Models answer sooner with small ones. */
  longestMediaSide?: number;
}

/** Starts the stand-in for every outside service on a loopback port. */
export async function startSandbox({
  port = 0,
  siteFile,
  taskSeconds = 6,
  longestMediaSide,
}: SandboxOptions = {}): Promise<Sandbox> {
  // Gives undefined for every name when there is no site file, so the stores get no path. With
  // /data/site.json, 'cloud.json' becomes /data/cloud.json.
  const besideSite = (name: string) => siteFile && join(dirname(siteFile), name);
  const server = createServer();
  // All that follows happens before the first request can come.
  const actual = await openPort(server, port, besideSite('port'));
  const address = `http://127.0.0.1:${actual}`;
  const router = createRouter();
  const faults = createFaults();
  const { site, save } = openSite(siteFile);
  const objects = openObjectStore(besideSite('objects'));
  // Built before the context because the submissions, which are part of the context, need these
  // services themselves.
  const services = {
    router,
    site,
    objects,
    media: createMediaShelf({
      router,
      objects,
      longestSide: longestMediaSide,
      journal: openJournal(besideSite('media.jsonl'), address),
    }),
    tasks: createTaskBook({
      seconds: taskSeconds,
      takeFault: faults.takeForTask,
      journal: openJournal(besideSite('tasks.jsonl'), address),
      // A failed task gives its charge back to the account; a task without a receipt has nothing
      // to return.
      onFailed: ({ receipt }) => receipt && giveBack(site, receipt),
    }),
  };
  const context: SandboxContext = {
    ...services,
    address,
    taskSeconds,
    sockets: new Map(),
    log: [],
    market: openMarket(openJournal(besideSite('market.jsonl'), address)),
    cloud: openCloud(besideSite('cloud.json')),
    grants: createStorageGrants(() => adminNow(site)),
    addSubmission: createSubmissions(services),
    faults,
    texts: createTextModels(faults.takeSpoken),
  };
  router.on('POST /_sandbox/faults', request => {
    faults.set(request.json<Fault>());
    return json({ success: true });
  });
  router.on('DELETE /_sandbox/faults', () => {
    faults.clear();
    return json({ success: true });
  });
  router.on('GET /_sandbox/log', () => json(context.log));
  // Routes take what they need from the context as they are added, so it has to be complete by
  // now.
  for (const addRoutes of routes) addRoutes(context);

  let requests = 0;
  server.on('request', async (raw, response) => {
    // Set before anything can fail, so that error replies carry them too and a page can read them.
    for (const [name, value] of Object.entries(crossOrigin)) response.setHeader(name, value);
    // Echoes what the browser asks for, since a wildcard here wouldn't cover the authorization
    // header.
    response.setHeader(
      'access-control-allow-headers',
      raw.headers['access-control-request-headers'] ?? 'authorization, content-type',
    );
    response.setHeader('x-request-id', `sandbox-${Date.now().toString(36)}-${++requests}`);
    // Preflights end here, so they neither use up a fault nor appear in the log.
    if (raw.method === 'OPTIONS') return void response.writeHead(204).end();

    try {
      const { pathname } = new URL(raw.url ?? '/', 'http://sandbox');
      const found = router.find(raw.method ?? 'GET', pathname);
      // The control routes never meet a fault, so faults can still be set and cleared while others
      // are waiting.
      const fault = pathname.startsWith('/_sandbox')
        ? undefined
        : faults.takeForRequest(pathname, raw.method);
      // Cuts the connection without any answer, before the body is read.
      if (fault?.kind === 'refuse') return void raw.destroy();
      // Listening for data starts the flow of the body, and the connection is cut at its first
      // chunk.
      if (fault?.kind === 'drop-in-upload') return void raw.once('data', () => raw.destroy());
      const request = await readRequest(raw, found?.params ?? {});
      // A function and not a result, so that a fault gets the request before its handler has run.
      const accept = async () => {
        if (!found) return json({ success: false, message: `no such route: ${raw.method} ${pathname}` }, 404);
        if (!pathname.startsWith('/_sandbox')) {
          const accepted = { method: request.method, path: pathname, at: Date.now(), isAbandoned: false };
          context.log.push(accepted);
          // 'close' also follows a complete answer. Only if the response wasn't fully written by
          // then did the client leave early.
          response.on('close', () => {
            accepted.isAbandoned = !response.writableFinished;
          });
        }
        return found.handler(request, response);
      };
      const reply = fault ? await playFault(fault, response, accept) : await accept();
      // Saving comes before sending, so a client that has its answer doesn't get ahead of the save
      // calls.
      save();
      context.market.save();
      // A handler that writes to the response itself returns no reply.
      if (reply) await send(response, reply);
    } catch (error) {
      // The status can't be changed once headers are out, so a broken connection is the only way
      // left to show the failure.
      if (response.headersSent) return void response.destroy();
      const reply =
        error instanceof Refusal ? error.reply : json({ success: false, message: String(error) }, 500);
      await send(response, reply);
    }
  });
  // Turns off Node's limit on how long a whole request may take to arrive, which would end slow
  // uploads.
  server.requestTimeout = 0;
  const endSockets = serveSockets(server, context.sockets, site);
  // The first user with a password; if there is none, the configuration has no practice account.
  const practiceAccount = site.users.find(({ password }) => password);
  return {
    port: actual,
    address,
    installation: {
      accountSite: address,
      productGateway: address,
      makerGateway: address,
      arkBase: `${address}/ark/api/v3`,
      arkOverseasBase: `${address}/ark-overseas/api/v3`,
      dashScopeBase: `${address}/dashscope`,
      geminiBase: address,
      sandboxPage: `${address}/`,
      practiceAccount: practiceAccount && {
        username: practiceAccount.username,
        password: practiceAccount.password,
      },
      adminSite: address,
      adminSigningSecret: sandboxSigningSecret,
      serviceDomain: '',
      objectStorage: `${address}/storage/{Bucket}`,
      sharePages: `${address}/share-pages/{Host}`,
      arkAssets: address,
      overseasTosDomain: 'practice.localhost',
      modelRuntime: `${address}/model-files/runtime.wasm`,
      agentDistribution: `${address}/agent`,
      depthModel: { url: `${address}/model-files/depth.onnx`, ...depthModelFacts },
    },
    site,
    cloud: context.cloud,
    // The spread copies only references, so the web back end works on the same accounts, market
    // and clouds.
    serveWeb: options => startWebBackEnd({ ...context, save }, options),
    // close() waits for open connections, so the idle ones are ended too. Upgraded sockets aren't
    // covered by closeAllConnections and need a call of their own.
    stop: () =>
      new Promise(resolve => {
        server.close(() => resolve());
        server.closeAllConnections();
        endSockets();
      }),
  };
}
