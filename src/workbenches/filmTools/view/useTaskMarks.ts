import { useEffect, useRef, useState } from 'react';
import { onWindowEvents } from '@/common/windowEvents';
import '../../mediaTasks/events';

export type TaskKey = 'upscale' | 'fps' | 'audio';

export interface TaskMark {
  /** Given while the task runs; in milliseconds since the epoch. */
  startedAt?: number;
  flash?: 'ok' | 'err';
}

const cardOfTask = { VIDEO_UPSCALE: 'upscale', VIDEO_FPS: 'fps' } as const;
const flashMs = 1500;

/** Which of a node's tasks were started here and still run, and how the others ended. */
export function useTaskMarks(nodeId: string) {
  const [marks, setMarks] = useState<Partial<Record<TaskKey, TaskMark>>>({});
  const timers = useRef<Partial<Record<TaskKey, ReturnType<typeof setTimeout>>>>({});
  useEffect(() => {
    const running = timers.current;
    const mark = (key: TaskKey, value: TaskMark) => setMarks(known => ({ ...known, [key]: value }));
    function settle(key: TaskKey, status: 'success' | 'error' | undefined) {
      mark(key, { flash: status === 'success' ? 'ok' : 'err' });
      clearTimeout(running[key]);
      running[key] = setTimeout(() => mark(key, {}), flashMs);
    }
    const stop = onWindowEvents({
      orvex_video_tools_settled: ({ sourceNodeId, taskType, status }) =>
        sourceNodeId === nodeId && settle(cardOfTask[taskType], status),
      orvex_extract_audio_settled: settled => settled.nodeId === nodeId && settle('audio', settled.status),
    });
    return () => {
      stop();
      for (const timer of Object.values(running)) clearTimeout(timer);
    };
  }, [nodeId]);

  /** Call it before the task is asked for: it may refuse at once. */
  function begin(key: TaskKey) {
    clearTimeout(timers.current[key]);
    setMarks(known => ({ ...known, [key]: { startedAt: Date.now() } }));
  }
  return { marks, begin };
}
