import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { createSerialQueue } from '@/common/async';
import { together } from '@/common/together';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { isAudioConcatRequest, runAudioConcatTask } from './audioConcat';
import { isAudioEditRequest, runAudioEditTask } from './audioEdit';
import { runExtractAudioTask } from './extractAudio';
import { placeOtherSounds } from './otherSounds';
import { runAudioSeparationTask } from './separation';
import { runVideoToolsTask } from './videoTools';
import '../events';
import type { AudioConcatTaskRequest, AudioEditTaskRequest } from '../records';

// Kept outside the canvas: the work may go on while another project is open.
const extracting = new Set<string>();
const joining = new Set<string>();
const editInTurn = createSerialQueue();

/** Starts an edit of a sound, and answers whether that has begun. So does `joinAudio`. */
export function editAudio(request: AudioEditTaskRequest): boolean {
  if (!isAudioEditRequest(request) || isCanvasReadonly()) return false;
  void editInTurn(request.nodeId, () => runAudioEditTask(request));
  return true;
}

export function joinAudio(request: AudioConcatTaskRequest): boolean {
  const { sourceNodeId } = request;
  if (!isAudioConcatRequest(request) || isCanvasReadonly()) return false;
  if (joining.has(sourceNodeId)) {
    toast.warning('这段音频的上一次拼接还没完成，请稍后再试');
    return false;
  }
  joining.add(sourceNodeId);
  void runAudioConcatTask(request).finally(() => joining.delete(sourceNodeId));
  return true;
}

/** Runs the tasks on films and sounds that tools, cards and the agent request. Answers how to stop listening. */
export function startMediaTasks(): () => void {
  return together(
    placeOtherSounds(),
    onWindowEvents({
      orvex_submit_video_tools_task: request => void runVideoToolsTask(request),
      orvex_submit_audio_separation_task: request => void runAudioSeparationTask(request),
      orvex_extract_audio_task(request) {
        const { nodeId } = request;
        if (extracting.has(nodeId)) return;
        if (isCanvasReadonly()) {
          toast.info('只读查看中，不能分离音频');
          return sendWindowEvent('orvex_extract_audio_settled', { nodeId, status: 'error' });
        }
        extracting.add(nodeId);
        void runExtractAudioTask(request).finally(() => extracting.delete(nodeId));
      },
    }),
  );
}
