import type { IncompatiblePlugin } from '@/common/agent/records';
import { isRecord } from '@/common/isRecord';

/** A part of the agent's page, as the page itself lists it. */
export interface StartEntry {
  id: string;
  url: string;
  inject?: string[];
}

const graphMark = 'id="qel-start-graph"';
/** Modules that the page itself provides. */
const seedWords = new Set(['qel', 'react', 'react-dom', 'react/jsx-runtime']);
const moduleRequest = /\bqelRequire\(\s*["']([^"']+)["']\s*\)/g;
const isPlugin = ({ id }: StartEntry) => id.startsWith('plugin:');
const entryIdOf = (moduleId: string) => `plugin:${moduleId.replace(/\/(?:client|index)$/, '')}`;

/** The object that begins at the text's first brace, however many stand in its strings. */
function firstObject(text: string): string | undefined {
  const start = text.indexOf('{');
  let depth = 0;
  let isInText = false;
  for (let at = start; at >= 0 && at < text.length; at++) {
    const sign = text[at];
    if (isInText) {
      if (sign === '\\') at++;
      else if (sign === '"') isInText = false;
    } else if (sign === '"') isInText = true;
    else if (sign === '{') depth++;
    else if (sign === '}' && --depth === 0) return text.slice(start, at + 1);
  }
  return undefined;
}

export function parseStartGraph(page: string): StartEntry[] | null {
  const at = page.indexOf(graphMark);
  try {
    const graph: unknown = at < 0 ? null : JSON.parse(firstObject(page.slice(at)) ?? '');
    if (!isRecord(graph) || !Array.isArray(graph.entries)) return null;
    return graph.entries.flatMap((entry): StartEntry[] => {
      if (!isRecord(entry) || typeof entry.id !== 'string' || !entry.id || typeof entry.url !== 'string')
        return [];
      const { id, url, inject } = entry;
      const texts = Array.isArray(inject) ? inject.filter(item => typeof item === 'string') : undefined;
      return [{ id, url, ...(texts && { inject: texts }) }];
    });
  } catch {
    return null;
  }
}

/** The modules that a plugin's code asks for, each once. */
export const listModuleRefs = (bundle: string): string[] => [
  ...new Set([...bundle.matchAll(moduleRequest)].map(([, id = '']) => id)),
];

/** Plugins whose code asks for what nothing provides: they load, and fail in the page. */
export function findMissingModules(
  entries: readonly StartEntry[],
  bundles: ReadonlyMap<string, string>,
): IncompatiblePlugin[] {
  const known = new Set(entries.map(({ id }) => id));
  return entries.filter(isPlugin).flatMap(({ id }) => {
    const missing = listModuleRefs(bundles.get(id) ?? '').filter(
      module => !seedWords.has(module) && !known.has(entryIdOf(module)),
    );
    return missing.length > 0 ? [{ id: id.replace(/^plugin:/, ''), missing }] : [];
  });
}

export interface PreflightOptions {
  /** The runtime's own address, which only the host knows. */
  url: string;
  token: string | null;
  signal: AbortSignal;
  request?: typeof fetch;
  warn?(text: string): void;
}

/** Lets the host into the runtime: its token is changed for a cookie. */
export async function enterRuntime({
  url,
  token,
  signal,
  request = fetch,
}: Omit<PreflightOptions, 'warn'>): Promise<{ origin: string; headers?: Record<string, string> }> {
  const answer = token ? await request(url, { signal, redirect: 'manual' }) : undefined;
  const cookie = answer?.headers
    .getSetCookie()
    .map(set => set.split(';', 1)[0])
    .join('; ');
  return { origin: new URL(url).origin, headers: cookie ? { Cookie: cookie } : undefined };
}

/** Looks through the plugins of a runtime that has just started. */
export async function runPluginPreflight(options: PreflightOptions): Promise<IncompatiblePlugin[]> {
  const { signal, request = fetch, warn = () => {} } = options;
  const { origin, headers } = await enterRuntime(options);
  const entries = parseStartGraph(await (await request(`${origin}/`, { signal, headers })).text());
  if (!entries) throw new Error('首页里没有可解析的启动图');

  const bundles = new Map<string, string>();
  await Promise.all(
    entries.filter(isPlugin).map(async ({ id, url: path }) => {
      if (!URL.canParse(path, origin)) return warn(`预检跳过条目 ${id}：URL 无法解析`);
      const address = new URL(path, origin);
      if (address.origin !== origin)
        return warn(
          `预检跳过条目 ${id}：它指向 harness 之外的源（${address.origin}），不发请求也不带 cookie`,
        );
      try {
        const bundle = await request(address, { signal, headers });
        if (bundle.ok) bundles.set(id, await bundle.text());
      } catch {
        // A plugin that can't be loaded isn't examined.
      }
    }),
  );
  return findMissingModules(entries, bundles);
}
