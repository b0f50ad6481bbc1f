import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { IncompatiblePlugin } from '@/common/agent/records';
import { isRecord } from '@/common/isRecord';
import { deniedListPattern, deniedRowPattern, listedPluginPattern } from '../runtimeTable';

/** A plugin that the runtime has turned off, by the name under which it was mounted. */
export interface DeniedRow {
  entryId: string;
  reason: string;
}

/** Reads the runtime's error output for plugins that are off: each in a row of its own, or in a list that is announced. */
export function createDeniedRowReader(): (line: string) => DeniedRow | undefined {
  let listed = 0;
  return line => {
    const [, entryId, reason = ''] = deniedRowPattern.exec(line.trim()) ?? [];
    if (entryId) return { entryId, reason };
    const [, count] = deniedListPattern.exec(line.trim()) ?? [];
    if (count) listed = Number(count);
    const [, listedId] = (listed > 0 && listedPluginPattern.exec(line)) || [];
    if (!listedId) return undefined;
    listed--;
    return { entryId: listedId, reason: '' };
  };
}

/** The packages of the profile's plugins by their entries. */
async function packagesIn(profileDir: string): Promise<ReadonlyMap<string, string>> {
  try {
    const manifest: unknown = JSON.parse(await readFile(join(profileDir, 'package.json'), 'utf8'));
    const names =
      isRecord(manifest) && isRecord(manifest.dependencies) ? Object.keys(manifest.dependencies) : [];
    return new Map(names.map(name => [name.replace(/^@/, '').replace('/', '-'), name]));
  } catch {
    return new Map();
  }
}

/** The refused plugins, each once, by their package: that is what an uninstallation takes. */
export async function parseDeniedRows(
  rows: readonly DeniedRow[],
  profileDir: string,
): Promise<IncompatiblePlugin[]> {
  const packages = await packagesIn(profileDir);
  const found = new Map<string, IncompatiblePlugin>();
  for (const { entryId, reason } of rows) {
    const id = packages.get(entryId);
    // The runtime's own plugins can't be uninstalled.
    if (!id) continue;
    const version = /is incompatible with qel (\S+):/.exec(reason)?.[1];
    const told = version
      ? `它声明的TavrelAgent 版本范围不包含当前版本 ${version}，TavrelAgent 已在启动时停用它`
      : '它没通过这一版TavrelAgent 的兼容检查，TavrelAgent 已在启动时停用它';
    if (!found.has(id)) found.set(id, { id, missing: [], reason: told });
  }
  return [...found.values()];
}

/** A plugin whose code has ended the runtime: its files stand in the trace of the last lines. */
export function findBreakingPlugin(
  lines: readonly string[],
  profileDir: string,
): IncompatiblePlugin | undefined {
  const start = `${join(profileDir, 'node_modules')}/`.replaceAll('\\', '/');
  for (const line of lines.toReversed()) {
    const text = line.replaceAll('\\', '/');
    const at = text.indexOf(start);
    const [id] = at < 0 ? [] : (/^(@[^/]+\/)?[^/:)]+/.exec(text.slice(at + start.length)) ?? []);
    if (id) return { id, missing: [], reason: '它的代码让 TavrelAgent 在启动时退出了' };
  }
  return undefined;
}
