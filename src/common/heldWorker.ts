import { createSerialQueue } from './async';
import type { WorkerJobReply } from './workerJob';

/** Long enough for the next click, short enough that nobody keeps models in memory for nothing. */
const idleMs = 120_000;

export interface HeldWorker<Request, Result> {
  /** Jobs run one after the other. A worker that dies takes only its own job with it. */
  run(request: Request, transfer?: Transferable[]): Promise<Result>;
  /** Starts loading what the first job will need. */
  wake(): void;
  stop(): void;
}

/**
 * A worker that keeps what it has loaded between its jobs, and ends when it has had none for a while. Its own side is
 * `answerWorkerJobs`.
 */
export function holdWorker<Request, Result>(createWorker: () => Worker): HeldWorker<Request, Result> {
  const enqueue = createSerialQueue();
  let worker: Worker | undefined;
  let idle: ReturnType<typeof setTimeout> | undefined;

  function stop() {
    clearTimeout(idle);
    worker?.terminate();
    worker = undefined;
  }

  function wake() {
    clearTimeout(idle);
    worker ??= createWorker();
    idle = setTimeout(stop, idleMs);
    return worker;
  }

  function ask(request: Request, transfer: Transferable[]): Promise<Result> {
    const asked = wake();
    clearTimeout(idle);
    return new Promise<Result>((resolve, reject) => {
      const fail = (text: string) => {
        stop();
        reject(new Error(text));
      };
      asked.onmessage = ({ data }: MessageEvent<WorkerJobReply<Result>>) =>
        data.ok ? resolve(data.result) : reject(new Error(data.error));
      asked.onerror = event => fail(event.message || '推理进程异常退出');
      asked.onmessageerror = () => fail('worker sent an unreadable answer');
      asked.postMessage(request, transfer);
    }).finally(() => {
      idle = setTimeout(stop, idleMs);
    });
  }

  return { run: (request, transfer = []) => enqueue('jobs', () => ask(request, transfer)), wake, stop };
}
