import { createLog } from '@/common/log';
import { kouboStageFingerprint } from '../../../koubo/model/fingerprint';
import type { KouboStageName, KouboState } from '../../../koubo/records';
import type { VideoJob, VideoJobAsset } from './records';
import { currentVoice, displayTitle, sameAvatarVideo, voiceSnapshotOf } from './snapshots';
import type { VideoAssetStore } from './stores';

const log = createLog('videoJobs');

interface ProductsOptions {
  assets: VideoAssetStore;
  newId(prefix: string): string;
  now(): number;
}

/** Keeps what the stages of a job make. `made` is the production that a stage was begun with, and its product. */
export function createProducts({ assets, newId, now }: ProductsOptions) {
  /** Assets that couldn't be stored aren't there: then the stage has failed, and its order is still to be had. */
  const keep = (asset: VideoJobAsset): Promise<void> =>
    assets.put(asset).catch(cause => {
      throw new Error('已经生成，但无法保存到本机。请清理磁盘空间后重试，不会重复扣费。', { cause });
    });
  const touch = async (asset: VideoJobAsset | undefined, job: VideoJob | undefined): Promise<void> => {
    if (!asset || !job) return;
    await assets.put({ ...asset, avatarId: job.avatarId, updatedAt: now() }).catch(error => log.error(error));
  };
  const base = ({ avatarId }: VideoJob) => ({
    id: newId('va_'),
    avatarId,
    createdAt: now(),
    updatedAt: now(),
  });

  async function keepVoice(job: VideoJob, made: KouboState): Promise<void> {
    const snapshot = voiceSnapshotOf(made);
    if (!snapshot || made.params.voice.origin === 'upload') return;
    const known = currentVoice(assets.list(), made);
    if (known) return touch(known, job);
    const fingerprint = kouboStageFingerprint(made, 'voice');
    await keep({ ...base(job), kind: 'voice', fingerprint, snapshot });
  }

  async function keepAvatarVideo(job: VideoJob, made: KouboState): Promise<void> {
    const voice = voiceSnapshotOf(made);
    if (!made.stages.avatar.output || !voice) return;
    const { spoken: _spoken, ...output } = made.stages.avatar.output;
    const known = sameAvatarVideo(assets.list(), made);
    const { portraitImage, sourceVideo, sourceVideoSec } = made.materials;
    await keep({
      ...base(job),
      ...(known && { id: known.id, createdAt: known.createdAt, avatarId: known.avatarId }),
      kind: 'avatarVideo',
      fingerprint: kouboStageFingerprint(made, 'avatar'),
      voice,
      materials: { portraitImage, sourceVideo, sourceVideoSec },
      avatarParams: made.params.avatar,
      avatarRef: made.avatarRef,
      output,
    });
    await touch(currentVoice(assets.list(), made), job);
  }

  async function keepSubtitle({ stages }: KouboState): Promise<void> {
    const subtitle = stages.subtitle.output;
    for (const asset of assets.list()) {
      if (asset.kind !== 'voice' || asset.snapshot.voice.audioUrl !== subtitle?.asrAudioUrl) continue;
      await keep({ ...asset, snapshot: { ...asset.snapshot, subtitle } });
    }
  }

  /** Answers the id under which the film is kept. */
  async function keepFinal(job: VideoJob, made: KouboState): Promise<string | undefined> {
    const { final, cover, voice, script } = made.stages;
    if (!final.output) return undefined;
    const asset = base(job);
    const { durationSec } = voice.output ?? {};
    await keep({
      ...asset,
      kind: 'final',
      title: displayTitle(script.output) || '未命名视频',
      finalParams: made.params.final,
      output: final.output,
      ...(cover.status === 'done' && { cover: cover.output }),
      ...(durationSec && { durationSec }),
      sourceAvatarVideoAssetId: sameAvatarVideo(assets.list(), made)?.id,
    });
    return asset.id;
  }

  async function keepCover({ finalAssetId = '' }: VideoJob, { stages }: KouboState): Promise<void> {
    const film = assets.get(finalAssetId);
    if (film?.kind === 'final' && stages.cover.output) await keep({ ...film, cover: stages.cover.output });
  }

  return {
    touch,
    /** Answers what is to change in the job. Fails when the product can't be stored. */
    async keepProduct(job: VideoJob, stage: KouboStageName, made: KouboState): Promise<Partial<VideoJob>> {
      if (stage === 'voice') await keepVoice(job, made);
      if (stage === 'avatar') await keepAvatarVideo(job, made);
      if (stage === 'subtitle') await keepSubtitle(made);
      if (stage === 'cover') await keepCover(job, made);
      const finalAssetId = stage === 'final' ? await keepFinal(job, made) : undefined;
      return finalAssetId ? { finalAssetId } : {};
    },
  };
}
