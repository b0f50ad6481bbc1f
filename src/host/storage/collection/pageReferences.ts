import { readdir, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '@/common/isRecord';
import { fileNameForId } from '../fileNames';
import { writeTextFile } from '../textFiles';
import { minimumAgeMs } from './candidates';
import { readJson, whenMissing } from './files';
import { forgottenAfterMs } from './sharedRoot';

/** While there are other browsers, a list is renewed when it is older. */
const freshMs = 3_600_000;

/** All pages of the studio's own window are one browser. */
const windowName = 'window.json';

interface PageRecord {
  /** When the browser last left its list; 0 before the first time. */
  toldAt: number;
  refs: unknown[];
}

interface Options {
  paths: { userData: string; browserProfile: string };
  /** Whether pages run in the studio's own window, and not in the user's browsers. */
  hasWindow: boolean;
  now(): number;
}

/**
 * Media that the user's other browsers name. Each has databases of its own, and all share the media: so each leaves a list
 * here, and whatever was written while it was in use since then counts as named too.
 */
export function createPageReferences({ paths, hasWindow, now }: Options) {
  const folder = join(paths.userData, 'media-references');
  const windowDatabases = join(paths.browserProfile, 'Default', 'IndexedDB');
  const nameOf = (browser: string) => (hasWindow ? windowName : `${fileNameForId(browser)}.json`);

  async function readRecord(name: string): Promise<PageRecord> {
    const record = await readJson(join(folder, name)).catch(whenMissing);
    const { toldAt, refs } = isRecord(record) ? record : {};
    return { toldAt: Number(toldAt) || 0, refs: Array.isArray(refs) ? refs : [] };
  }

  /** A record's own time says when its browser was last in use. */
  const timeOf = async (path: string) => (await stat(path).catch(whenMissing))?.mtimeMs;

  async function readOthers(browser: string) {
    const names = new Set([windowName, ...((await readdir(folder).catch(whenMissing)) ?? [])]);
    const others = [...names].filter(name => name.endsWith('.json') && name !== nameOf(browser));
    const records = others.map(async name => {
      // A version that left no list may have run in the window.
      const seenAt =
        (await timeOf(join(folder, name))) ??
        (name === windowName ? await timeOf(windowDatabases) : undefined);
      return { name, seenAt: seenAt ?? 0, ...(await readRecord(name)) };
    });
    return (await Promise.all(records)).filter(({ seenAt }) => now() - seenAt < forgottenAfterMs);
  }

  return {
    /** A page in that browser is open, and may leave its list. Answers whether that is wanted. */
    async note(browser: string, told?: readonly unknown[]): Promise<boolean> {
      const path = join(folder, nameOf(browser));
      const toldAt = told ? now() : (await readRecord(nameOf(browser))).toldAt;
      if (told || toldAt === 0) await writeTextFile(path, JSON.stringify({ toldAt, refs: told ?? [] }));
      await utimes(path, now() / 1000, now() / 1000);
      if (toldAt === 0 && !hasWindow) return true;
      return now() - toldAt > freshMs && (await readOthers(browser)).length > 0;
    },

    /** Fails while there is a browser that has left no list. */
    async readOthers(browser: string) {
      const others = await readOthers(browser);
      const silent = others.find(({ toldAt }) => toldAt === 0);
      if (silent) {
        const place = silent.name === windowName ? 'Tavrel 的窗口' : '另一个浏览器里的 Tavrel';
        throw new Error(`还不知道${place}在使用哪些素材。请先在那里打开一次 Tavrel，本次不清理`);
      }
      return {
        refs: others.flatMap(({ refs }) => refs),
        mayName: (writtenAt: number) =>
          others.some(
            ({ toldAt, seenAt }) => writtenAt > toldAt - minimumAgeMs && writtenAt < seenAt + minimumAgeMs,
          ),
      };
    },
  };
}
