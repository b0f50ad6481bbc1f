export interface WorkerJobOptions {
  transfer?: Transferable[];
  signal?: AbortSignal;
  timeoutMs?: number;
}

/** What a job's worker sends back: its result, or the text of its failure. */
export type WorkerJobReply<Result> = { ok: true; result: Result } | { ok: false; error: string };

/**
 * One job in a worker of its own: posts the request, answers the result and ends the worker in every outcome.
 * The worker's side is `answerWorkerJobs`.
 */
export function runWorkerJob<Request, Result>(
  createWorker: () => Worker,
  request: Request,
  { transfer = [], signal, timeoutMs }: WorkerJobOptions = {},
): Promise<Result> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason);
    const worker = createWorker();
    const timer = timeoutMs
      ? setTimeout(() => end(() => reject(new Error('worker timed out'))), timeoutMs)
      : undefined;
    const stop = () => end(() => reject(signal?.reason));
    function end(settle: () => void) {
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
      worker.terminate();
      settle();
    }
    signal?.addEventListener('abort', stop, { once: true });
    worker.onmessage = ({ data }: MessageEvent<WorkerJobReply<Result>>) =>
      end(() => (data.ok ? resolve(data.result) : reject(new Error(data.error))));
    worker.onerror = event => end(() => reject(new Error(event.message || 'worker failed to start')));
    worker.onmessageerror = () => end(() => reject(new Error('worker sent an unreadable answer')));
    worker.postMessage(request, transfer);
  });
}

interface WorkerScope {
  onmessage: ((event: MessageEvent) => void) | null;
  postMessage(message: unknown, transfer?: Transferable[]): void;
}

/** The worker's side of `runWorkerJob`. */
export function answerWorkerJobs<Request, Result>(
  work: (request: Request) => Promise<{ result: Result; transfer?: Transferable[] }>,
): void {
  const scope = globalThis as unknown as WorkerScope;
  scope.onmessage = async ({ data }: MessageEvent<Request>) => {
    try {
      const { result, transfer = [] } = await work(data);
      scope.postMessage({ ok: true, result } satisfies WorkerJobReply<Result>, transfer);
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      scope.postMessage({ ok: false, error: text } satisfies WorkerJobReply<Result>);
    }
  };
}
