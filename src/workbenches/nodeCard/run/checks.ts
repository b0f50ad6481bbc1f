import { listMissingInputs } from '@/generation/launch/checkRun';
import { videoResolutionOf } from '@/generation/launch/modeParams';
import { hasPromptDecorations } from '@/generation/prompt/stylePrompt';
import { getVideoEditImageRange } from '@/generation/rules/referenceLimits';
import type { CardState } from '../records';
import { taskInputsOf } from '../state/taskType';
import { decorationsOf, sentCounts } from './request';

function describeMissingWords(card: CardState): string | undefined {
  if (card.taskType === 'LIP_SYNC') return undefined;
  const hasWords = card.prompt.trim() || card.refs.prefixPrompt || card.activeQuickFunctionId;
  if (hasWords || hasPromptDecorations(decorationsOf(card))) return undefined;
  return card.mode === 'AUDIO'
    ? '请先输入要合成的文本，或连接一个非空文本节点'
    : '请先输入提示词，或连接一个非空文本节点，或选用前后缀/风格/滤镜等功能';
}

function describeMissingClip({ clip }: CardState): string | undefined {
  if (!clip || clip.url) return undefined;
  return clip.kind === 'reshoot'
    ? '请先在上方时间轴裁剪重拍片段'
    : '延长片段缺失，请回到源视频节点重新走一次「视频延长」';
}

function describeReshootImages({ taskType, model, counts, refs }: CardState): string | undefined {
  if (taskType !== 'VIDEO_EDIT' || !model || refs.refVideos.length === 0) return undefined;
  const { min, max } = getVideoEditImageRange(model.id);
  const [task, count] = [`「${model.name}」视频重拍`, counts.image];
  if (count < min)
    return `${task}需要 ${min}-${max} 张参考图（指定要替换/加入的元素），请连线或 @ 添加后再运行`;
  if (count <= max) return undefined;
  return max === 0
    ? `${task}不收参考图，请移除已连的 ${count} 张图片后再运行`
    : `${task}最多 ${max} 张参考图，当前已连 ${count} 张，请移除多余的后再运行`;
}

function describeUnsuitedInputs(card: CardState): string | undefined {
  const inputs = taskInputsOf({ ...card, counts: sentCounts(card) }, card.taskType);
  const videoResolution = videoResolutionOf(inputs.modelId, card.config);
  return listMissingInputs({ ...inputs, videoResolution, hasPromptInput: true }).join('\n') || undefined;
}

/** Why a card can't run as it is, with the next step for the user. Nothing when it can. */
export function describeRefusal(card: CardState): string | undefined {
  if (!card.model) return '请先选择模型';
  // The general check would refuse too many pictures of a reshoot too, in vaguer words.
  return (
    describeMissingWords(card) ??
    describeMissingClip(card) ??
    describeReshootImages(card) ??
    describeUnsuitedInputs(card)
  );
}
