import { createListeners } from '@/common/listeners';
import { createLog } from '@/common/log';
import { readSetting, type SettingsKey, settingsKeys } from '@/common/settings';
import { freeAvatarName, normalizeAvatarName } from '../names';
import { type AvatarRecord, avatarPrefix, isAvatarRecord, type NewAvatarInput } from '../records';
import { type AvatarPersistence, avatarPersistence, type StoredRecord } from './persistence';

const log = createLog('avatarLibrary');

const maxAvatars = 2000;

/** Says in the store that the list of earlier versions was taken over. */
const migrationMark: StoredRecord = { id: 'legacy-library-migrated' };

type AvatarPatch = Partial<Pick<AvatarRecord, 'name' | 'voiceId' | 'videoUrl'>>;

export interface AvatarLibrary {
  /** The first load has ended, well or not. */
  readonly ready: boolean;
  /** False where nothing can be stored, or the last load has failed. */
  readonly available: boolean;
  /** The newest first. The same list until something changes. */
  list(): readonly AvatarRecord[];
  /** Loads the records. Never fails; the next call tries again what this one couldn't load. */
  hydrate(): Promise<void>;
  /** Reads what another window has changed. */
  refresh(): Promise<void>;
  /** A name that is taken gets a number. Null when it can't be kept. */
  create(input: NewAvatarInput): Promise<AvatarRecord | null>;
  update(id: string, patch: AvatarPatch): Promise<boolean>;
  remove(id: string): Promise<boolean>;
  subscribe(listener: (avatars: readonly AvatarRecord[]) => void): () => void;
  /** Ends with the writes that were asked for before. */
  settled(): Promise<void>;
}

export interface AvatarLibraryOptions {
  /** Null for none; by default the page's database. */
  persistence?: AvatarPersistence | null;
  /** The settings in which earlier versions kept the library. */
  legacy?: ((key: SettingsKey) => string | null) | null;
  /** Has the other windows `refresh`. */
  announce?(): void;
  now?(): number;
}

const newestFirst = (avatars: AvatarRecord[]) => avatars.sort((a, b) => b.createdAt - a.createdAt);

/** A record of the input, without empty texts and lists. */
function recordOf(input: NewAvatarInput, id: string, name: string, now: number): AvatarRecord {
  const { sourceKind, videoUrl = '', videoSec, isUnhosted, originKind, originUrl, restyleKinds } = input;
  const texts = {
    sampleScript: input.sampleScript,
    driver: input.driver,
    motion: input.motion?.trim(),
    sourceAvatarId: input.sourceAvatarId,
    studioImageId: input.studioImageId,
  };
  return {
    id,
    name,
    imageUrl: input.imageUrl.trim(),
    voiceId: input.voiceId,
    ...(sourceKind === 'video' && {
      sourceKind,
      videoUrl: videoUrl.trim(),
      ...(videoSec !== undefined && { videoSec }),
      ...(isUnhosted && { isUnhosted, ownCopy: input.ownCopy }),
    }),
    ...(originKind && originUrl && { originKind, originUrl: originUrl.trim() }),
    ...Object.fromEntries(Object.entries(texts).filter(([, text]) => text)),
    ...(restyleKinds?.length && { restyleKinds: [...restyleKinds] }),
    createdAt: now,
    updatedAt: now,
  };
}

function readLegacyList(read: NonNullable<AvatarLibraryOptions['legacy']>): AvatarRecord[] {
  let stored: string | null;
  try {
    // Earlier versions set the flag before they copied.
    if (read(settingsKeys.avatarLibraryMigrated) === '1') return [];
    stored = read(settingsKeys.avatarLibrary);
  } catch (error) {
    log.warn('迁移：读老 key 失败，跳过本次迁移', error);
    return [];
  }
  if (!stored) return [];
  try {
    const list: unknown = JSON.parse(stored);
    return Array.isArray(list) ? list.filter(isAvatarRecord) : [];
  } catch {
    log.warn('迁移：老 key 不是合法 JSON，当没有处理');
    return [];
  }
}

/** The user's digital humans. Nothing shows here that isn't stored. */
export function createAvatarLibrary({
  persistence = avatarPersistence(),
  legacy = readSetting,
  announce = () => {},
  now = Date.now,
}: AvatarLibraryOptions = {}): AvatarLibrary {
  const listeners = createListeners<[readonly AvatarRecord[]]>();
  /** A load that was under way must not bring these back. */
  const removedIds = new Set<string>();
  let avatars: readonly AvatarRecord[] = [];
  let [ready, available] = [false, false];
  let loading: Promise<void> | undefined;
  let writes: Promise<unknown> = Promise.resolve();
  let [lastTime, sequence] = [0, 0];

  function show(changed: readonly AvatarRecord[]) {
    avatars = changed;
    listeners.call(avatars);
  }

  function newId(time: number) {
    sequence = time === lastTime ? sequence + 1 : 0;
    lastTime = time;
    return `${avatarPrefix}${time.toString(36)}_${sequence}`;
  }

  /** Writes one after the other, whatever becomes of them. */
  function inTurn<Result>(write: () => Promise<Result>): Promise<Result> {
    const written = writes.then(write);
    writes = written.catch(() => {});
    return written;
  }

  async function isStored(operation: string, write: (store: AvatarPersistence) => Promise<unknown>) {
    if (!persistence) return false;
    try {
      await write(persistence);
      announce();
      return true;
    } catch (error) {
      log.error(`${operation} 落盘失败，内存不变`, error);
      return false;
    }
  }

  /** Takes over the list of earlier versions, once: the mark is stored with it or not at all. */
  async function migrate(store: AvatarPersistence, stored: readonly StoredRecord[]): Promise<AvatarRecord[]> {
    if (!legacy || stored.some(({ id }) => id === migrationMark.id)) return [];
    const old = readLegacyList(legacy);
    if (old.length === 0) return [];
    try {
      await store.putAll([...old, migrationMark]);
      return old;
    } catch (error) {
      log.error('迁移：搬运失败，标记已撤回，下次启动重试', error);
      return [];
    }
  }

  async function read(): Promise<AvatarRecord[] | undefined> {
    if (!persistence) return undefined;
    try {
      const stored = await persistence.loadAll();
      const migrated = await migrate(persistence, stored);
      return [...new Map([...stored, ...migrated].map(record => [record.id, record])).values()].filter(
        isAvatarRecord,
      );
    } catch (error) {
      log.warn('hydrate 失败，退化成空表', error);
      loading = undefined;
      return undefined;
    }
  }

  async function load() {
    const loaded = await read();
    const known = new Map(loaded?.map(record => [record.id, record]));
    // Digital humans that were created or renamed meanwhile are newer than the read ones.
    for (const record of avatars) known.set(record.id, record);
    for (const id of removedIds) known.delete(id);
    [ready, available] = [true, loaded !== undefined];
    show(newestFirst([...known.values()]));
  }

  return {
    get ready() {
      return ready;
    },
    get available() {
      return available;
    },
    list: () => avatars,
    hydrate() {
      loading ??= load();
      return loading;
    },
    refresh: () =>
      inTurn(async () => {
        const loaded = await read();
        if (loaded) show(newestFirst(loaded));
      }),
    create: input =>
      inTurn(async () => {
        const time = now();
        const name = freeAvatarName(
          input.name,
          avatars.map(avatar => avatar.name),
        );
        const record = recordOf(input, newId(time), name, time);
        // An invalid one would be gone after the next start.
        if (avatars.length >= maxAvatars || !isAvatarRecord(record)) return null;
        if (!(await isStored('create', store => store.put(record)))) return null;
        show([record, ...avatars]);
        return record;
      }),
    update: (id, { name, voiceId, videoUrl }) =>
      inTurn(async () => {
        const shown = avatars.find(avatar => avatar.id === id);
        // Another window may have changed the rest of the record, or removed it.
        const old: unknown = shown && (await persistence?.get(id).catch(() => undefined));
        const changed = isAvatarRecord(old) && {
          ...old,
          ...(name !== undefined && { name: normalizeAvatarName(name) }),
          ...(voiceId !== undefined && { voiceId }),
          ...(videoUrl !== undefined && { videoUrl, isUnhosted: undefined, ownCopy: undefined }),
          updatedAt: now(),
        };
        if (!changed || !isAvatarRecord(changed)) return false;
        if (!(await isStored('update', store => store.put(changed)))) return false;
        show(avatars.map(avatar => (avatar.id === id ? changed : avatar)));
        return true;
      }),
    remove: id =>
      inTurn(async () => {
        if (!avatars.some(avatar => avatar.id === id)) return false;
        if (!(await isStored('remove', store => store.remove(id)))) return false;
        removedIds.add(id);
        show(avatars.filter(avatar => avatar.id !== id));
        return true;
      }),
    subscribe: listeners.add,
    settled: () => inTurn(async () => {}),
  };
}
