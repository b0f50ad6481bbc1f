import type { z } from 'zod';
import type { ObjectStore } from './cloud/objects';
import type { MediaShelf } from './media/shelf';
import { checkBody, Refusal } from './refusal';
import { createRouter, json, type Router, type SandboxReply, type SandboxRequest, SentFile } from './router';
import { charge } from './site/billing';
import type { SiteState } from './site/state';
import type { TaskBook } from './tasks';

/** A request that costs money: what the upstream takes, what it charges, and what it answers. */
export interface Submission<Body> {
  /** A form counts as an object whose file fields hold lists of files. */
  schema: z.ZodType<Body> | ((request: SandboxRequest) => z.ZodType<Body>);
  /** Addresses that the upstream has to fetch. */
  references?(body: Body): readonly (string | undefined)[];
  /** The service's error code for a wrong parameter. */
  invalidCode?: string;
  /** Looks at the media themselves. */
  inspect?(body: Body): Promise<unknown>;
  price(body: Body, request: SandboxRequest): number;
  answer(body: Body, request: SandboxRequest): SandboxReply | Promise<SandboxReply>;
  /** The key comes as `?key=`, not as a header. */
  keyInQuery?: boolean;
}

export function requireKey({ bearer, query }: SandboxRequest, inQuery = false): string {
  const key = inQuery ? query.get('key') : bearer;
  if (!key) throw new Refusal('no API key was given', 401, 'invalid_api_key');
  return key;
}

/** The model's name for the consumption log. */
function modelOf(body: unknown, { params, path }: SandboxRequest): string {
  const { model, model_name: name, mv } = body as Record<string, unknown>;
  return String(model ?? name ?? mv ?? params.call?.split(':')[0] ?? path.slice(1));
}

async function readBody(request: SandboxRequest): Promise<unknown> {
  if (!request.headers['content-type']?.startsWith('multipart/')) {
    try {
      return request.json();
    } catch {
      throw new Refusal('body: is no JSON');
    }
  }
  const fields: Record<string, string | SentFile[]> = {};
  for (const [name, value] of await request.form()) {
    if (typeof value === 'string') fields[name] = value;
    else {
      const file = new SentFile(value.name, value.type, new Uint8Array(await value.arrayBuffer()));
      fields[name] = [...((fields[name] as SentFile[]) ?? []), file];
    }
  }
  return fields;
}

interface SubmissionServices {
  router: Router;
  media: MediaShelf;
  objects: ObjectStore;
  site: SiteState;
  tasks: TaskBook;
}

/** The source video that a run has billed beside its body. */
export const sourceSecondsOf = ({ headers }: SandboxRequest): number =>
  Number(headers['x-input-video-seconds'] ?? 0);

/** How long the result is: a length of -1 means that of the source. */
export const resultSecondsOf = (asked: number, request: SandboxRequest): number =>
  asked > 0 ? asked : sourceSecondsOf(request) || 5;

/**
 * Where model routes register their submissions. Key, body and references are checked the same way for all, and
 * `POST /v1/quote` prices each of them from the body that the run would send.
 */
export function createSubmissions({ router, media, objects, site, tasks }: SubmissionServices) {
  const quotes = createRouter();

  function checkReference(reference: string, place: number, { origin }: SandboxRequest) {
    const name = `reference ${place + 1}`;
    if (reference.startsWith('asset://asset-')) return;
    if (!/^https?:\/\//.test(reference)) {
      throw new Refusal(`${name}: is no address that an upstream can fetch: ${reference.slice(0, 40)}`);
    }
    if (!reference.startsWith(`${origin}/`)) return;
    const path = new URL(reference).pathname;
    const found = path.startsWith('/media/')
      ? media.has(path.split('/')[2] ?? '')
      : objects.has(decodeURIComponent(path.replace(/^\/storage\//, '')));
    if (!found) throw new Refusal(`${name}: nothing stands at ${path}`);
  }

  router.on('POST /v1/quote', async request => {
    requireKey(request);
    const { path = '', method, body } = request.json<{ path?: string; method?: string; body?: unknown }>();
    const found = method === 'POST' ? quotes.find(method, path) : undefined;
    if (!found) throw new Refusal(`path: nothing is priced at ${method} ${path}`);
    const asked = { ...request, path, params: found.params, json: () => body as never };
    return (await found.handler(asked, undefined as never)) ?? {};
  });

  return function addSubmission<Body>(route: string, submission: Submission<Body>): void {
    const { schema, references, invalidCode, inspect, price, answer, keyInQuery } = submission;
    const check = (request: SandboxRequest, body: unknown) =>
      checkBody(typeof schema === 'function' ? schema(request) : schema, body, invalidCode);

    router.on(route, async request => {
      const key = requireKey(request, keyInQuery);
      const body = check(request, await readBody(request));
      const given = references?.(body).filter(reference => reference !== undefined) ?? [];
      for (const [place, reference] of given.entries()) checkReference(reference, place, request);
      await inspect?.(body);
      const earlier = tasks.list().length;
      const answering = answer(body, request);
      // The task is read before the first wait, so that it can't be that of another request.
      const task = tasks.list()[earlier];
      const reply = await answering;
      if ((reply.status ?? 200) >= 400) return reply;
      const receipt = charge(site, key, price(body, request), modelOf(body, request));
      if (task && receipt) tasks.setReceipt(task, receipt);
      return reply;
    });
    quotes.on(route, request => {
      const amount = price(check(request, request.json()), request);
      return json({ success: true, data: { amount: Number(amount.toFixed(4)), exact: true } });
    });
  };
}

export type AddSubmission = ReturnType<typeof createSubmissions>;
