import { assetHashOf, canonicalAssetUrl } from '@/common/assetUrl';
import { mapWithLimit } from '@/common/async';
import { createLog } from '@/common/log';
import { textOrEmpty } from '@/common/texts';
import type { SyncBody } from '@/platform/cloudMedia/syncRows';
import { type CloudRef, isRowLocalError, locateLocalMedia, pathOfAssetUrl } from '../media/cloudRefs';
import { queueMediaDownload } from '../media/downloadQueue';
import type { LocalRecord, SyncAdapter } from '../records';

const log = createLog('cloudSync');

/** A collection's records as this device stores them, for handing them from one account to the next. */
export interface RawAccess<Raw> {
  localKeys(): Promise<string[]>;
  readRaw(localId: string): Promise<Raw | null>;
  /** Records no change. */
  writeRaw(localId: string, raw: Raw, body: SyncBody): Promise<void>;
}

export type CollectionAdapter = SyncAdapter & RawAccess<unknown>;

export type ResolveRef = (url: string | undefined) => Promise<CloudRef>;

interface Collection<Raw> extends Omit<SyncAdapter, 'listLocal' | 'snapshot'> {
  list(): Promise<readonly Raw[]> | readonly Raw[];
  keyOf(raw: Raw): string;
  /** Where that is quicker than a search of the list. */
  read?(localId: string): Promise<Raw | null>;
  /** Null for a record that can't go to the cloud now. */
  bodyOf(raw: Raw): Promise<SyncBody | null> | SyncBody;
  writeRaw(localId: string, raw: Raw, body: SyncBody): Promise<void> | void;
}

export function adapterFor<Raw>(collection: Collection<Raw>): CollectionAdapter {
  const { list, keyOf, read, bodyOf, writeRaw, ...rules } = collection;
  const readRaw = read ?? (async (id: string) => (await list()).find(raw => keyOf(raw) === id) ?? null);

  async function recordOf(raw: Raw): Promise<LocalRecord[]> {
    const body = await bodyOf(raw);
    return body ? [{ id: (await rules.cloudIdOf?.(keyOf(raw))) ?? keyOf(raw), body }] : [];
  }

  return {
    ...rules,
    listLocal: async () => (await mapWithLimit(await list(), 8, recordOf)).flat(),
    async snapshot(localId) {
      const raw = await readRaw(localId);
      return raw === null ? null : bodyOf(raw);
    },
    localKeys: async () => (await list()).map(keyOf),
    readRaw,
    writeRaw: async (localId, raw, body) => writeRaw(localId, raw as Raw, body),
  };
}

export const numberOf = (value: unknown) => (Number.isFinite(value) ? Number(value) : undefined);
export const hashOf = (url: unknown): string | null => assetHashOf(textOrEmpty(url)) ?? null;

/** A file that can't be read now costs its record this pass, and no other record anything. */
export function unlessUnreadable(resolving: Promise<CloudRef>, ...note: string[]): Promise<CloudRef | null> {
  return resolving.catch(error => {
    if (!isRowLocalError(error)) throw error;
    log.info(...note);
    return null;
  });
}

/**
 * The address under which a pulled record names its medium here. This device may be the only one with the file, so its
 * own address stays unless the cloud names other bytes.
 */
export async function adoptMedium(cloudUrl: unknown, localUrl: string | undefined, resolveRef: ResolveRef) {
  const url = canonicalAssetUrl(textOrEmpty(cloudUrl));
  const hash = assetHashOf(url);
  if (!hash) return url || localUrl || '';
  const local = await resolveRef(localUrl).catch(() => undefined);
  if (localUrl && local?.path && local.url === url) return localUrl;
  // A file that is too large for the cloud has no reference, although earlier versions of the record name its hash.
  const file = localUrl && (await locateLocalMedia(hash).catch(() => null));
  if (file && file === pathOfAssetUrl(localUrl)) return localUrl;
  queueMediaDownload(hash);
  return url;
}
