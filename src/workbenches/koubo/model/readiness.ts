import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { checkPresenterVideoLength } from '@/models/video/presenterVideo';
import type { KouboStageName, KouboState } from '../records';
import { kouboStageFingerprint } from './fingerprint';
import {
  checkLongVoiceLength,
  isFaceChosen,
  isLongVoice,
  kouboChosenRoute,
  willAutoIdentifyFaces,
} from './predicates';

/** An outdated stage, or one that failed after an earlier success, can still be built upon. A running one can't. */
const upstreamReason = ({ stages }: KouboState, stage: KouboStageName, label: string): string | undefined => {
  const { status, output } = stages[stage];
  if (status === 'running') return `${label}正在生成，完成后再继续`;
  if (output || status === 'idle') return undefined;
  return `${label}生成失败，请先重新生成${label}`;
};

/** Why a film can't be lip-synced to this voice, whatever its face. */
export const kouboLipsyncStateCheck = ({ stages }: KouboState): string | undefined =>
  checkLongVoiceLength(stages.voice.output?.durationSec ?? 0);

export const noFaceChosen = '尚未选择用于驱动的人脸，请先识别并选择一张';

/** Whether the very film is ordered already, and only has to be fetched. */
function isFilmOrdered(state: KouboState): boolean {
  const { avatar } = state.stages;
  const isOurs = avatar.taskId !== undefined && !isOfOtherAccount(avatar);
  return isOurs && avatar.fingerprint === kouboStageFingerprint(state, 'avatar');
}

function avatarBlocker(state: KouboState): string | undefined {
  const { materials, stages } = state;
  if (!stages.voice.output?.audioUrl) return '尚未完成配音，无法生成数字人视频';
  if (kouboChosenRoute(state) !== 'lipsync') {
    return materials.portraitImage ? undefined : '尚未提供人像图，无法生成数字人视频';
  }
  if (!materials.sourceVideo) return '尚未提供出镜视频，无法生成数字人视频';
  const refusal = checkPresenterVideoLength(materials.sourceVideoSec ?? 0) ?? kouboLipsyncStateCheck(state);
  if (refusal) return refusal;
  if (isLongVoice(stages.voice.output.durationSec) && !materials.sourceVideoSec) {
    return '量不出这段出镜视频的时长，长文案需要把素材循环铺长才能出片。请重新选择素材。';
  }
  const needsNoChoice = willAutoIdentifyFaces(state) || isFilmOrdered(state);
  return needsNoChoice || isFaceChosen(state) ? undefined : noFaceChosen;
}

/** Why a stage can't be started now, as the user reads it; nothing when it can. */
export function kouboStageBlocker(state: KouboState, stage: KouboStageName): string | undefined {
  const { materials, params, stages } = state;
  switch (stage) {
    case 'script':
      return undefined;
    case 'voice':
      if (params.voice.origin === 'upload') return materials.uploadedAudio ? undefined : '尚未上传配音音频';
      if (stages.script.output?.text && !params.voice.voiceId) return '还没有选择音色，无法合成配音';
      return (
        upstreamReason(state, 'script', '文案') ??
        (stages.script.output?.text ? undefined : '尚未完成文案，无法合成配音')
      );
    case 'avatar':
      return upstreamReason(state, 'voice', '配音') ?? avatarBlocker(state);
    case 'subtitle':
      return (
        upstreamReason(state, 'voice', '配音') ??
        (stages.voice.output?.audioUrl ? undefined : '尚未完成配音，无法识别字幕')
      );
    case 'final':
      return (
        upstreamReason(state, 'avatar', '数字人') ??
        (stages.avatar.output?.videoUrl ? undefined : '尚未生成数字人视频，无法合成成片')
      );
    case 'cover':
      return (
        upstreamReason(state, 'script', '文案') ??
        (stages.script.output?.title ? undefined : '尚无文案标题，无法生成封面')
      );
  }
}
