import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import type { SyncBody } from '@/platform/cloudMedia/syncRows';
import type { VoiceRole } from '../../database/schema';
import {
  applyMyVoiceFromCloud,
  loadMyVoices,
  type MyVoice,
  myVoiceKey,
  sanitizeMyVoices,
} from '../../voices/myVoices';
import {
  applyFavoriteFromCloud,
  loadVoiceFavorites,
  reloadVoiceFavorites,
} from '../../voices/voiceFavorites';
import { voiceRoleService } from '../../voices/voiceRoles';
import { hashedCloudId } from '../digest';
import type { GuardedWrite } from '../records';
import { adapterFor, adoptMedium, hashOf, numberOf, type ResolveRef, unlessUnreadable } from './collection';

const log = createLog('cloudSync');

/** A deletion names only the cloud id, which can't be turned back into the local one. */
async function findByCloudId<Raw>(cloudId: string, records: Raw[], idOf: (raw: Raw) => Promise<string>) {
  return records[(await Promise.all(records.map(idOf))).indexOf(cloudId)];
}

const roleFields = [
  'voiceId',
  'roleName',
  'createdAt',
  'updatedAt',
  'roleNameEn',
  'referenceAudioFilename',
  'tags',
  'description',
  'category',
];

export function createVoiceRolesAdapter(resolveRef: ResolveRef) {
  const cloudIdOf = (voiceId: string) => hashedCloudId('vr_', voiceId);

  async function writeRole(body: SyncBody, guarded: GuardedWrite) {
    const voiceId = String(body.voiceId);
    const local = await voiceRoleService.getVoiceRole(voiceId);
    const audio = await adoptMedium(body.referenceAudioUrl, local?.referenceAudioUrl, resolveRef);
    const role = { ...body, ...(audio && { referenceAudioUrl: audio }) };
    await guarded(() => voiceRoleService.applyFromCloud(voiceId, role as VoiceRole));
  }

  return adapterFor<VoiceRole>({
    store: 'voiceRoles',
    list: voiceRoleService.getAllVoiceRoles,
    read: voiceRoleService.getVoiceRole,
    keyOf: ({ voiceId }) => voiceId,
    cloudIdOf,
    async bodyOf(role) {
      const resolving = resolveRef(role.referenceAudioUrl);
      const audio = await unlessUnreadable(resolving, 'voiceRoles 参考音频本机读不到，本轮跳过');
      if (!audio) return null;
      const fields = roleFields.filter(field => role[field] !== undefined).map(field => [field, role[field]]);
      return { ...Object.fromEntries(fields), ...(hashOf(audio.url) && { referenceAudioUrl: audio.url }) };
    },
    async applyFromCloud(cloudId, body, guarded) {
      if (body) return writeRole(body, guarded);
      const roles = await voiceRoleService.getAllVoiceRoles();
      const role = await findByCloudId(cloudId, roles, ({ voiceId }) => cloudIdOf(voiceId));
      if (role) await guarded(() => voiceRoleService.applyFromCloud(role.voiceId, null));
    },
    writeRaw: (voiceId, role) => voiceRoleService.applyFromCloud(voiceId, role),
    notifyChanged() {},
    mediaHashOf: body => hashOf(body.referenceAudioUrl),
    updatedAtOf: body => numberOf(body.updatedAt),
  });
}

export function createMyVoicesAdapter(resolveRef: ResolveRef) {
  const cloudIdOf = (key: string) => hashedCloudId('mv_', key);

  async function writeVoice(body: SyncBody, guarded: GuardedWrite) {
    const [voice] = sanitizeMyVoices([{ ...body, id: String(body.voiceId) }]);
    if (!voice) return;
    const local = loadMyVoices().find(({ id }) => id === voice.id);
    const rival = local?.provider === voice.provider ? undefined : local;
    // Earlier versions took a voice whose provider they didn't know for one of "seed-audio".
    const isMistaken = rival?.provider === 'seed-audio' && rival.createdAt === voice.createdAt;
    if (rival && rival.createdAt >= voice.createdAt && !isMistaken) {
      return log.info('voices 云端同 speaker id 不同供应商且较旧，保留本地');
    }
    const previewUrl = await adoptMedium(voice.previewUrl, rival ? undefined : local?.previewUrl, resolveRef);
    await guarded(() => {
      if (rival) applyMyVoiceFromCloud(rival, null);
      applyMyVoiceFromCloud(voice, { ...voice, ...(previewUrl && { previewUrl }) });
    });
  }

  return adapterFor<MyVoice>({
    store: 'voices',
    list: loadMyVoices,
    keyOf: myVoiceKey,
    cloudIdOf,
    async bodyOf({ id, previewUrl, ...fields }) {
      const preview = await unlessUnreadable(resolveRef(previewUrl), 'voices 试听文件本机读不到，本轮跳过');
      if (!preview) return null;
      const isPortable = hashOf(preview.url) || /^https:\/\//i.test(preview.url);
      return { voiceId: id, ...fields, ...(isPortable && { previewUrl: preview.url }) };
    },
    async applyFromCloud(cloudId, body, guarded) {
      if (body) return writeVoice(body, guarded);
      const voice = await findByCloudId(cloudId, loadMyVoices(), own => cloudIdOf(myVoiceKey(own)));
      if (voice) await guarded(() => applyMyVoiceFromCloud(voice, null));
    },
    writeRaw: (_, voice) => applyMyVoiceFromCloud(voice, voice),
    notifyChanged: () => sendWindowEvent('tts-my-voices-changed'),
    mediaHashOf: body => hashOf(body.previewUrl),
  });
}

export function createVoiceFavoritesAdapter() {
  const cloudIdOf = (voiceId: string) => hashedCloudId('vf_', voiceId);
  const list = () => [...loadVoiceFavorites()];
  return adapterFor<string>({
    store: 'voiceFavorites',
    list,
    keyOf: voiceId => voiceId,
    cloudIdOf,
    bodyOf: voiceId => ({ voiceId }),
    async applyFromCloud(cloudId, body, guarded) {
      const voiceId = body ? String(body.voiceId) : await findByCloudId(cloudId, list(), cloudIdOf);
      if (voiceId) await guarded(() => applyFavoriteFromCloud(voiceId, body !== null));
    },
    writeRaw: voiceId => applyFavoriteFromCloud(voiceId, true),
    notifyChanged: reloadVoiceFavorites,
  });
}
