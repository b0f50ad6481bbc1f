/*
 * Keeps the digital humans in a persistent collection and decides what may enter it. Loading first
 * takes over the list that earlier versions kept in the settings, then adds the stored records.
 * Creating and updating put the whole record together, test it with `isAvatarRecord` and only then
 * write, and their answer says whether that worked. Names and the limit are judged by the list in
 * memory, so it should be hydrated before.
 */
import { createLog } from '@/common/log';
import { readSetting, type SettingsKey, settingsKeys } from '@/common/settings';
import {
  createPersistentCollection,
  type PersistentCollection,
} from '@/storage/collections/persistentCollection';
import { freeAvatarName, normalizeAvatarName } from '../names';
import { type AvatarRecord, avatarPrefix, isAvatarRecord, type NewAvatarInput } from '../records';
import {
  type AvatarPersistence,
  avatarPersistence,
  isWritten,
  onlyValid,
  type StoredRecord,
} from './persistence';

const log = createLog('avatarLibrary');

/**
 * The 2000th still goes in; after that `create` gives null.
 */
const maxAvatars = 2000;
const refused = (operation: string) => `${operation} 落盘失败，内存不变`;

/** Says in the store that the list of earlier versions was taken over. */
const migrationMark: StoredRecord = { id: 'legacy-library-migrated' };

type AvatarPatch = Partial<Pick<AvatarRecord, 'name' | 'voiceId' | 'videoUrl'>>;

export interface AvatarLibrary
  extends Pick<
    PersistentCollection<AvatarRecord>,
    'ready' | 'available' | 'list' | 'hydrate' | 'subscribe' | 'settled'
  > {
  /** A name that is taken gets a number. Null when it can't be kept. */
  create(input: NewAvatarInput): Promise<AvatarRecord | null>;
  /**
   * False for an unknown id or an invalid result. Unlike `create`, it gives a taken name no
   * number.
   */
  update(id: string, patch: AvatarPatch): Promise<boolean>;
  remove(id: string): Promise<boolean>;
}

export interface AvatarLibraryOptions {
  /** Null for none; by default the page's database. */
  persistence?: AvatarPersistence | null;
  /** The settings in which earlier versions kept the library. */
  legacy?: ((key: SettingsKey) => string | null) | null;
  now?(): number;
}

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
  // Film fields are kept only for a "video" record, and an origin only with both its kind and its
  // address, since `isAvatarRecord` refuses half of one. A motion of mere spaces is trimmed to
  // nothing and left out.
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

/** Takes over the list of earlier versions, once: the mark is stored with it or not at all. */
async function migrate(
  store: AvatarPersistence,
  stored: readonly StoredRecord[],
  legacy: AvatarLibraryOptions['legacy'],
): Promise<AvatarRecord[]> {
  if (!legacy || stored.some(({ id }) => id === migrationMark.id)) return [];
  const old = readLegacyList(legacy);
  // No mark is written here, so after an empty or unreadable setting the next load looks again.
  if (old.length === 0) return [];
  try {
    await store.putAll([...old, migrationMark]);
    return old;
  } catch (error) {
    log.error('迁移：搬运失败，标记已撤回，下次启动重试', error);
    return [];
  }
}

/** The user's digital humans. One that can't be stored doesn't stay. */
export function createAvatarLibrary({
  persistence: store = avatarPersistence(),
  legacy = readSetting,
  now = Date.now,
}: AvatarLibraryOptions = {}): AvatarLibrary {
  // The migration sits inside the check for valid records because it needs the raw ones: the mark
  // is no valid avatar, as its id lacks the "av_" prefix.
  const persistence =
    store &&
    onlyValid(
      {
        ...store,
        async loadAll() {
          const stored = await store.loadAll();
          // `stored` was read before the move, so the moved records have to be added to show up in
          // this load.
          return [...(await migrate(store, stored, legacy)), ...stored];
        },
      },
      isAvatarRecord,
    );
  const avatars = createPersistentCollection<AvatarRecord>({
    tag: 'avatarLibrary',
    persistence,
    shared: { channel: 'tavrel-avatars', persistence },
    failureMessage: '本机存储写入被拒绝',
    rollsBack: true,
  });
  let sequence = 0;

  return {
    // A getter, because a copied value would stay as it was when the library was created.
    get ready() {
      return avatars.ready;
    },
    get available() {
      return avatars.available;
    },
    list: avatars.list,
    hydrate: avatars.hydrate,
    subscribe: avatars.subscribe,
    settled: avatars.settled,
    async create(input) {
      const time = now();
      const names = avatars.list().map(({ name }) => name);
      // The sequence keeps apart what is created in the same millisecond: at time 1000 the first
      // two ids are "av_rs_1" and "av_rs_2".
      const id = `${avatarPrefix}${time.toString(36)}_${++sequence}`;
      const record = recordOf(input, id, freeAvatarName(input.name, names), time);
      // An invalid one would be gone after the next start.
      if (!persistence || names.length >= maxAvatars || !isAvatarRecord(record)) return null;
      return (await isWritten(avatars.put(record), refused('create'))) ? record : null;
    },
    async update(id, { name, ...patch }) {
      // A new film address ends the unhosted state. The keys are set to undefined, not omitted, so
      // that they override the old values in the merge below.
      const changes: Partial<AvatarRecord> = {
        ...patch,
        ...(name !== undefined && { name: normalizeAvatarName(name) }),
        ...(patch.videoUrl && { isUnhosted: undefined, ownCopy: undefined }),
        updatedAt: now(),
      };
      // For an unknown id only the changes are left to check, and they fail for want of an id.
      if (!isAvatarRecord({ ...avatars.get(id), ...changes })) return false;
      return isWritten(avatars.patch(id, changes), refused('update'));
    },
    remove: async id => avatars.get(id) !== undefined && isWritten(avatars.remove(id), refused('remove')),
  };
}
