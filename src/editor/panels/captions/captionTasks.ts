import { create } from 'zustand';
import { errorMessage } from '@/common/errors';
import { duringActivity } from '../../bridge/activities';
import { BridgeError, bridgeErrorMessage, type WorkbenchBridge } from '../../bridge/bridgeClient';
import type { EditorCore } from '../../core/EditorCore';
import { editorLog } from '../../log';
import { renderTimelineWav } from '../../media/sound/timelineWav';
import { mediaTimeToSeconds } from '../../model/time';
import { usePropertiesTabStore } from '../properties/propertiesTabStore';
import { chunkSegmentsToCaptions } from './chunkSegments';
import { importSubtitleFile } from './files/importSubtitleFile';
import { insertCaptions, insertManualCaption } from './insertCaptions';
import type { Caption } from './records';

export type CaptionTask = 'create' | 'recognize';

export interface CaptionTaskState {
  /** While it runs. */
  step?: string;
  error?: string;
  warnings?: string[];
}

/** Page-wide: a recognition is paid for, and must not be forgotten when another tab is chosen. */
export const useCaptionTasks = create<Record<CaptionTask, CaptionTaskState> & { shown: CaptionTask }>(() => ({
  shown: 'create',
  create: {},
  recognize: {},
}));

export const isAnyTaskBusy = ({ create, recognize } = useCaptionTasks.getState()) =>
  Boolean(create.step || recognize.step);

/** One at a time. The work answers its warnings. */
async function runTask(
  task: CaptionTask,
  firstStep: string,
  work: (setStep: (step: string) => void) => Promise<string[]>,
) {
  if (isAnyTaskBusy()) return;
  const show = (state: CaptionTaskState) => useCaptionTasks.setState({ [task]: state });
  show({ step: firstStep });
  try {
    show({ warnings: await work(step => show({ step })) });
  } catch (error) {
    editorLog.error(task === 'create' ? 'Subtitle import failed:' : 'Transcription failed:', error);
    show({ error: errorMessage(error, '操作失败，请重试') });
  }
}

function insertOrFail(editor: EditorCore, captions: Caption[]) {
  const inserted = insertCaptions({ editor, captions });
  if (!inserted) throw new Error('未生成任何字幕');
  return inserted;
}

export const writeCaption = (editor: EditorCore) =>
  runTask('create', '正在新建…', async () => {
    insertManualCaption({ editor });
    usePropertiesTabStore.getState().setActiveTab({ elementType: 'text', tabId: 'text' });
    return [];
  });

export const importCaptions = (editor: EditorCore, file: File) =>
  runTask('create', '正在导入…', async () => {
    const totalDurationSeconds = mediaTimeToSeconds({ time: editor.timeline.getTotalDuration() });
    const { captions, skippedCueCount, warnings } = await importSubtitleFile({ file, totalDurationSeconds });
    if (captions.length === 0) throw new Error('字幕文件中未找到有效的字幕条目');
    const { elements, skippedOverlap, skippedEmpty } = insertOrFail(editor, captions);
    const skipped = [
      skippedCueCount && `${skippedCueCount} 条格式错误`,
      skippedOverlap && `${skippedOverlap} 条与前一条时间重叠（同一条字幕轨放不下）`,
      skippedEmpty && `${skippedEmpty} 条内容为空`,
    ].filter(Boolean);
    return skipped.length > 0
      ? [`已导入 ${elements.length} 条字幕，跳过 ${skipped.join('、')}。`, ...warnings]
      : warnings;
  });

async function requestTranscription({ bridge, audioBlob }: { bridge?: WorkbenchBridge; audioBlob: Blob }) {
  try {
    if (!bridge) throw new Error('no studio');
    const bytes = await audioBlob.arrayBuffer();
    return await bridge.call('transcribe', { bytes, mimeType: audioBlob.type, filename: 'timeline.wav' });
  } catch (error) {
    editorLog.error('[transcription] bridge transcribe failed', error);
    const isLate = error instanceof BridgeError && error.code === 'TIMEOUT';
    throw new Error(
      bridgeErrorMessage(error) ?? (isLate ? '识别超时，请稍后重试' : '语音识别失败，请稍后重试'),
    );
  }
}

export const transcribeTimeline = (editor: EditorCore, bridge?: WorkbenchBridge) =>
  runTask('recognize', '正在提取音频…', setStep =>
    duringActivity('transcription', async () => {
      const audioBlob = await renderTimelineWav({
        tracks: editor.scenes.getActiveScene().tracks,
        mediaAssets: editor.media.getAssets(),
        totalDuration: editor.timeline.getTotalDuration(),
      });
      setStep('正在转写…');
      const { segments } = await requestTranscription({ bridge, audioBlob });
      setStep('正在生成字幕…');
      insertOrFail(editor, chunkSegmentsToCaptions({ segments }));
      return [];
    }),
  );
