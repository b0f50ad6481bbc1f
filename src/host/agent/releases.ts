import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { isPlainFileName } from '../storage/fileNames';
import { isFile } from '../storage/paths';
import type { RuntimePaths } from './runtime/home';
import type { BundledPlugin } from './runtime/patch';

/** A version that may name a release's folder, beside the pointer and the hidden folders of installations. */
export const releaseVersion = z
  .string()
  .regex(/^\w/)
  .refine(name => isPlainFileName(name) && name.toLowerCase() !== 'current.json');

/** Names the release that is used. It is written last, and so never names half a release. */
const pointer = z.object({ releaseVersion });

export const runtimeFolder = (userData: string) => join(userData, 'qel', 'runtime');
export const pointerFile = (userData: string) => join(runtimeFolder(userData), 'current.json');

/** The programs of a release; nothing when some are missing. */
export async function pathsOfRelease(runtimeDir: string, version: string): Promise<RuntimePaths | undefined> {
  const nodeBin = join(
    runtimeDir,
    'node',
    ...(process.platform === 'win32' ? ['node.exe'] : ['bin', 'node']),
  );
  const qelEntry = join(runtimeDir, 'harness', 'qel.mjs');
  const isWhole = (await Promise.all([nodeBin, qelEntry].map(isFile))).every(Boolean);
  return isWhole ? { version, runtimeDir, nodeBin, qelEntry } : undefined;
}

/** The version that is installed, whole or not. */
export async function readInstalledVersion(userData: string): Promise<string | undefined> {
  try {
    return pointer.parse(JSON.parse(await readFile(pointerFile(userData), 'utf8'))).releaseVersion;
  } catch {
    return undefined;
  }
}

/** The runtime to use: a developer's own, else the installed one. */
export async function resolveRuntimePaths(
  userData: string,
  developed = process.env.TAVREL_AGENT_RUNTIME,
): Promise<RuntimePaths | undefined> {
  const own = developed ? await pathsOfRelease(developed, 'dev') : undefined;
  if (own) return own;
  const version = await readInstalledVersion(userData);
  return version ? pathsOfRelease(join(runtimeFolder(userData), version), version) : undefined;
}

const bundledPlugins = z.array(
  z.object({
    entryId: z.string().min(1),
    packageName: z.string().regex(/^(@[\w.-]+\/)?[\w.-]+$/),
    label: z.string(),
    frame: z.boolean().optional(),
    settings: z.boolean().optional(),
    experts: z.boolean().optional(),
  }),
);

/** The plugins that a release brings along for this product. */
export async function readBundledPlugins({ runtimeDir }: RuntimePaths): Promise<BundledPlugin[]> {
  const list = await readFile(join(runtimeDir, 'harness', 'bundled-plugins.json'), 'utf8').catch(() => '[]');
  return bundledPlugins.parse(JSON.parse(list));
}
