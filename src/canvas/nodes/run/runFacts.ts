import type { CanvasNodeData } from '@/canvas/model/records';
import type { RunNodeData } from '@/generation/records';
import { isModelParamSupported } from '@/generation/rules/modelParams';
import { useFlash } from '@/kit/useFlash';
import { writeClipboard } from '@/kit/writeClipboard';

/** A node's data as the record of its run. Older projects may lack any of it. */
export type RunRecord = Partial<RunNodeData> & CanvasNodeData;

export const runRecordOf = (data: CanvasNodeData) => data as RunRecord;

/** The names of the looks that a run chose. */
export function chosenLooks({ filmFilter, filmFilterName, style, styleName, ...run }: RunRecord) {
  const hasViewMode = run.viewMode && run.viewMode !== 'none';
  return {
    filter: filmFilter && (filmFilterName || filmFilter),
    style: style && (styleName || style),
    viewMode: hasViewMode ? run.viewModeName || run.viewMode : undefined,
  };
}

/** The settings that counted for the run's model and task: a node may hold others too. */
export function appliedParams(run: RunRecord) {
  const applied = (param: 'aspectRatio' | 'imageSize' | 'videoSize' | 'duration') =>
    run[param] && isModelParamSupported(param, run.apiModel, run.taskType) ? String(run[param]) : undefined;
  const seconds = Number.parseFloat(applied('duration') ?? '');
  return {
    aspectRatio: applied('aspectRatio'),
    imageSize: applied('imageSize'),
    videoSize: applied('videoSize'),
    duration: seconds ? `${seconds}s` : undefined,
    seed: typeof run.seed === 'number' ? String(run.seed) : undefined,
  };
}

/** Local time, as in "2026-03-09 14:05:00". */
export function formatGenerationTime(time: number | undefined): string | undefined {
  const date = new Date(time || Number.NaN);
  if (Number.isNaN(date.getTime())) return undefined;
  const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
  return local.toISOString().slice(0, 19).replace('T', ' ');
}

export type Labelled = [label: string, value: unknown];

/** The entries that have a value. */
export const presentValues = (entries: Labelled[]) =>
  entries.flatMap(([label, value]) => (typeof value === 'string' && value.trim() ? [{ label, value }] : []));

/** Answers whether the text has got to the clipboard. */
export const copyText = (text: string): Promise<boolean> =>
  writeClipboard(text).then(
    () => true,
    () => false,
  );

/** Copies texts, and tells for a while that the last one has got there. */
export function useCopy(): [isCopied: boolean, copy: (text: string) => void] {
  const [isCopied, flash] = useFlash(2000);
  return [isCopied, text => text && writeClipboard(text).then(flash, () => {})];
}
