import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import type { KouboStageName, KouboStageStatus, KouboState } from '../records';
import {
  hasAvatarMaterial,
  isFaceChosen,
  kouboAvatarRoute,
  kouboChosenRoute,
  willAutoIdentifyFaces,
} from './predicates';

export type KouboTone = KouboStageStatus | 'await-face';

export const stageLabels: Record<KouboStageStatus, string> = {
  done: '已完成',
  running: '生成中',
  error: '失败',
  stale: '待更新',
  idle: '未开始',
};

/** One line about what a finished stage has made. */
export function describeKouboStageOutput({ params, stages }: KouboState, stage: KouboStageName): string {
  switch (stage) {
    case 'script':
      return `${[...(stages.script.output?.text ?? '').replace(/\s/g, '')].length} 字`;
    case 'voice': {
      const { origin, durationSec } = stages.voice.output ?? {};
      return `${origin === 'upload' ? '自己上传' : 'AI 合成'} · ${formatPlayTime(durationSec || undefined)}`;
    }
    case 'avatar':
      return stages.avatar.output?.kind === 'lipsync' ? '出镜视频对口型' : '静态图生成';
    case 'subtitle':
      return `${stages.subtitle.output?.segments.length ?? 0} 句`;
    case 'final':
      return `${params.final.outputWidth} × ${params.final.outputHeight}`;
    case 'cover':
      return '取自文案标题';
  }
}

/** What an idle stage still waits for; empty when nothing is missing. */
export function kouboStageIdleReason(state: KouboState, stage: KouboStageName): string {
  const { materials, params, stages } = state;
  const hasVoice = Boolean(stages.voice.output?.audioUrl);
  switch (stage) {
    case 'script':
      return '';
    case 'voice':
      if (params.voice.origin === 'upload') return materials.uploadedAudio ? '' : '待上传配音音频';
      return stages.script.output?.text ? '' : '待文案完成';
    case 'avatar':
      if (!hasVoice) return '待配音完成';
      if (hasAvatarMaterial(state)) return '';
      return kouboChosenRoute(state) === 'lipsync' ? '待提供出镜视频' : '待提供人像图';
    case 'subtitle':
      return hasVoice ? '' : '待配音完成';
    case 'final':
      return stages.avatar.output?.videoUrl ? '' : '待数字人完成';
    case 'cover':
      return stages.script.output?.title ? '' : '待文案标题确定';
  }
}

export function kouboStageBadge(
  state: KouboState,
  stage: KouboStageName,
): { tone: KouboTone; label: string; desc: string } {
  const { status } = state.stages[stage];
  const badge = (desc: string) => ({ tone: status, label: stageLabels[status], desc });
  if (status === 'done') return badge(describeKouboStageOutput(state, stage));
  if (status === 'stale') return badge('已有产物仍可继续使用');
  if (status !== 'idle') return badge('');
  const awaitsFace =
    stage === 'avatar' &&
    state.stages.voice.output?.audioUrl &&
    kouboAvatarRoute(state) === 'lipsync' &&
    !isFaceChosen(state) &&
    !willAutoIdentifyFaces(state);
  return awaitsFace
    ? { tone: 'await-face', label: '待选择人脸', desc: '请在识别结果中选择一张人脸' }
    : badge(kouboStageIdleReason(state, stage));
}

/** Says which pieces of a long voice have failed while others still end; nothing when there is nothing to say. */
export function kouboSegmentFailureNote(state: KouboState): string | undefined {
  const { segments: ledger } = state.stages.avatar;
  const isPresent =
    ledger &&
    ledger.segments.length > 1 &&
    kouboAvatarRoute(state) === 'lipsync' &&
    ledger.audioUrl === state.stages.voice.output?.audioUrl &&
    ledger.sourceVideo === state.materials.sourceVideo;
  if (!isPresent) return undefined;
  const failed = ledger.segments.filter(({ status }) => status === 'error');
  const running = ledger.segments.filter(({ status }) => status === 'running').length;
  if (failed.length === 0 || running === 0) return undefined;
  return `第 ${failed.map(({ index }) => index + 1).join('、')} 段失败，等其余 ${running} 段收尾`;
}
