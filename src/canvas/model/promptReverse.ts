import { attempt } from '@/common/attempt';
import { isRecord } from '@/common/isRecord';
import type { CanvasNodeData } from './records';

/** The document's part in prompt reverse: it knows the nodes with such a result, and tells of an interruption. */

/** Stands in `viewModeName` of every node that a prompt reverse made. */
export const promptReverseViewMode = '提示词反推';

const promptReverseInterruptedText = '提示词反推被中断（关闭了 Tavrel 或切换了项目）。';

const readaptInterruptedText =
  '重新生成被中断（关闭了 Tavrel 或切换了项目），请回到原结果节点再点「重新生成」';

/** The saved parts of an unfinished analysis, so that a new try doesn't pay for them again. */
export interface SavedAnalysis {
  windowsTotal?: number;
  windows?: Record<string, unknown>;
  shots?: Record<string, unknown>;
  analysis?: unknown;
}

export function resumeHintText(saved: SavedAnalysis | null | undefined): string {
  if (!saved) return '';
  if (saved.analysis) return '素材分析已保存，点「重试」只会重新生成提示词，不重复计费。';
  const done = Object.keys(saved.windows ?? {}).length;
  if (done > 0 && saved.windowsTotal) {
    return `已完成的分析已保存（画面 ${done}/${saved.windowsTotal} 组），点「重试」会从这里继续，不重复计费。`;
  }
  const hasPart = done > 0 || Object.keys(saved.shots ?? {}).length > 0;
  return hasPart ? '已完成的分析已保存，点「重试」会从这里继续，不重复计费。' : '';
}

/** The error text of a prompt reverse that was cut short. */
export function interruptedPromptReverse(data: CanvasNodeData): string {
  if (data.promptReverseReadaptOf) return readaptInterruptedText;
  const saved: unknown = attempt(() => JSON.parse(String(data.promptReverseCheckpoint)));
  const hint = resumeHintText(isRecord(saved) ? saved : null);
  return hint ? `${promptReverseInterruptedText} ${hint}` : promptReverseInterruptedText;
}
