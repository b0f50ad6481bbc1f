/*
 * Waits until the runtime and the depth model are both ready, and shows the two downloads to the
 * user as one. A status arrives either pushed by the host or as the result of `ensure`. Both ways
 * lead to `note`, which stores it, passes on the combined view and settles the promise once that
 * view is ready or failed.
 */
import type { ModelFileStatus } from '@/common/bridge/depthVideoApi';
import { errorMessage } from '@/common/errors';
import { platformHost } from '@/platform/platformHost';
import { explainMediaFailure } from '@/storage/media/hostJobs';
import { combineModelStatus, type ModelReadinessView } from '../records';

interface Source {
  ensure(): Promise<ModelFileStatus>;
  subscribe(listener: (status: ModelFileStatus) => void): () => void;
}

const sourcesOfHost = (): [Source, Source] => {
  const { aiModels } = platformHost.media;
  const { depthVideo } = platformHost.process;
  return [
    { ensure: aiModels.ensure, subscribe: aiModels.onStatus },
    { ensure: depthVideo.ensureModel, subscribe: depthVideo.onModelStatus },
  ];
};

/** The errors of the host's downloader, with advice for the user. */
const downloadFailures: readonly [RegExp, string][] = [
  [/^HTTP 5/, '下载服务器暂时出错，请稍后点「重试」'],
  [/^HTTP \d/, '下载服务器没有提供这个文件，请更新 Tavrel 后重试'],
  [/校验不符/, '文件在传输中损坏，请点「重试」重新下载'],
  [/ECONN|ENOTFOUND|EAI_AGAIN|ENETUNREACH|socket hang up|空闲超时|Content-Range/, '请检查网络后点「重试」'],
];

/**
 * The first matching pattern wins, so the narrower one must stand first: "HTTP 503" gets the
 * advice for server errors, "HTTP 404" that of the next entry. An unknown error is shown as it is
 * only if it contains Chinese characters; otherwise the label gets general advice.
 */
function explainDownload({ label, error = '' }: ModelReadinessView): string {
  const advice = downloadFailures.find(([pattern]) => pattern.test(error))?.[1];
  if (advice) return `${label}，${advice}`;
  const known = explainMediaFailure(error) ?? (/\p{Script=Han}/u.test(error) && error);
  return known || `${label}，请稍后点「重试」`;
}

/** Downloads the runtime and the model if they are missing. Fails with a text for the user. */
export function ensureDepthModels(
  onView: (view: ModelReadinessView) => void,
  signal: AbortSignal,
  sources: readonly [Source, Source] = sourcesOfHost(),
): Promise<void> {
  return new Promise((resolve, reject) => {
    const idle: ModelFileStatus = { state: 'idle', percent: 0 };
    // Index 0 is the runtime and 1 the model, the order in which `combineModelStatus` takes them;
    // `sources` must keep it too.
    const statuses: [ModelFileStatus, ModelFileStatus] = [idle, idle];
    const stops: (() => void)[] = [];
    // Ends only the waiting: nothing here tells the host to stop a download.
    function end(settle: () => void) {
      for (const stop of stops) stop();
      signal.removeEventListener('abort', cancel);
      settle();
    }
    const cancel = () => end(() => reject(signal.reason));
    signal.addEventListener('abort', cancel);

    function note(at: 0 | 1, status: ModelFileStatus) {
      statuses[at] = status;
      const view = combineModelStatus(...statuses);
      onView(view);
      if (view.state === 'ready') end(resolve);
      if (view.state === 'failed') end(() => reject(new Error(explainDownload(view))));
    }
    for (const at of [0, 1] as const) {
      const { ensure, subscribe } = sources[at];
      let isPushed = false;
      // Subscribed before `ensure` is called, so that no status pushed during the call is missed.
      stops.push(
        subscribe(status => {
          isPushed = true;
          note(at, status);
        }),
      );
      ensure().then(
        // A status that the host has pushed in the meantime is newer.
        status => isPushed || note(at, status),
        error => note(at, { state: 'failed', percent: 0, error: errorMessage(error) }),
      );
    }
  });
}
