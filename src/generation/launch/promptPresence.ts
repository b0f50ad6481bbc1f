import type { ContentNode } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import { isSunoContinue } from './references/audioSources';
import type { RunInput } from './runInput';

export interface PromptPresence extends Pick<RunInput, 'activeMode' | 'activeTaskType' | 'selectedModelId'> {
  sunoMode: string;
  selectedAudioNodes: readonly ContentNode[];
  /** Typed, or in a selected text node. */
  hasPromptText: boolean;
  /** A prefix, a style or the like. */
  hasSupplement: boolean;
}

function describeMissingAudio(run: PromptPresence): string | undefined {
  const audios = run.selectedAudioNodes;
  if (isSunoContinue(run)) {
    if (audios.length === 0) return 'Suno 续写模式需要先选中一个音频节点';
    if (!audios.some(({ data }) => data.audioTrackId))
      return '当前选中的音频节点没有可用的 Suno clip_id，暂时不能续写';
  }
  const lacksVoice = isVoiceCloneModel(run.selectedModelId) && audios.length !== 1;
  return lacksVoice ? '声音克隆需要选中且仅选中 1 个音频节点作为参考音色' : undefined;
}

function needsText(run: PromptPresence): boolean {
  if (run.activeMode === 'TEXT') return true;
  if (run.activeMode === 'AUDIO') return !isSunoContinue(run);
  return run.activeTaskType === 'TXT2IMG' && !run.hasSupplement;
}

/** Whether there is enough to start from. When not, the user is told what lacks. */
export function checkRunPromptPresence(run: PromptPresence): boolean {
  const missingAudio = run.activeMode === 'AUDIO' && describeMissingAudio(run);
  if (missingAudio) {
    toast.warning(missingAudio);
    return false;
  }
  if (run.hasPromptText) return true;
  if (needsText(run)) {
    toast.warning('请输入提示词', { position: 'center' });
    return false;
  }
  return run.activeMode === 'AUDIO' || run.hasSupplement || run.activeTaskType !== null;
}
