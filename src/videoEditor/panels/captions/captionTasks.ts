import { create } from 'zustand';
import { errorMessage } from '@/common/errors';
import { duringActivity } from '../../bridge/activities';
import { BridgeError, bridgeErrorMessage, type WorkbenchBridge } from '../../bridge/bridgeClient';
import type { EditorCore } from '../../core/EditorCore';
import { editorLog } from '../../log';
import { renderTimelineWav } from '../../media/sound/timelineWav';
import { mediaTimeToSeconds } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { typeNewText } from '../properties/propertiesTabStore';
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

const show = (task: CaptionTask, state: CaptionTaskState) => useCaptionTasks.setState({ [task]: state });

function showFailure(task: CaptionTask, logLine: string, error: unknown) {
  editorLog.error(logLine, error);
  show(task, { error: errorMessage(error, '操作失败，请重试') });
}

/** Runs one task at a time. Its work answers the warnings to show. */
async function runTask(task: CaptionTask, firstStep: string, work: () => Promise<string[]>) {
  if (isAnyTaskBusy()) return;
  show(task, { step: firstStep });
  try {
    show(task, { warnings: await work() });
  } catch (error) {
    showFailure(task, task === 'create' ? 'Subtitle import failed:' : 'Transcription failed:', error);
  }
}

function insertOrFail(editor: EditorCore, captions: Caption[], heardIn: SceneTracks, isFromFile = false) {
  const inserted = insertCaptions({ editor, captions, heardIn, isFromFile });
  if (!inserted) throw new Error('未生成任何字幕');
  return inserted;
}

export function writeCaption(editor: EditorCore): void {
  try {
    insertManualCaption({ editor });
    typeNewText(editor);
    show('create', {});
  } catch (error) {
    showFailure('create', 'Manual subtitle failed:', error);
  }
}

export const importCaptions = (editor: EditorCore, file: File) =>
  runTask('create', '正在导入…', async () => {
    const totalDurationSeconds = mediaTimeToSeconds({ time: editor.timeline.getTotalDuration() });
    const { tracks } = editor.scenes.getActiveScene();
    const { captions, skippedCueCount, warnings } = await importSubtitleFile({ file, totalDurationSeconds });
    if (captions.length === 0) throw new Error('字幕文件中未找到有效的字幕条目');
    const { elements, skippedOverlap, skippedEmpty } = insertOrFail(editor, captions, tracks, true);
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
      bridgeErrorMessage(error) ?? (isLate ? '识别超时，请核对消费记录后再重试' : '语音识别失败，请稍后重试'),
    );
  }
}

export const transcribeTimeline = (editor: EditorCore, bridge?: WorkbenchBridge) =>
  runTask('recognize', '正在提取音频…', () =>
    duringActivity('transcription', async () => {
      const { tracks } = editor.scenes.getActiveScene();
      const unheard = new Set<string>();
      const audioBlob = await renderTimelineWav({
        tracks,
        mediaAssets: editor.media.getAssets(),
        totalDuration: editor.timeline.getTotalDuration(),
        onFailedClip: clip => unheard.add(clip.timelineElement.name),
      });
      const warnings = [...unheard].map(name => `片段「${name}」的声音无法解码，没有识别`);
      show('recognize', { step: '正在转写…' });
      const { segments } = await requestTranscription({ bridge, audioBlob }).catch(error => {
        throw new Error([errorMessage(error), ...warnings].join('；'), { cause: error });
      });
      show('recognize', { step: '正在生成字幕…' });
      insertOrFail(editor, chunkSegmentsToCaptions({ segments }), tracks);
      return warnings;
    }),
  );
