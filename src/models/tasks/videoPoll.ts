import { createLog } from '@/common/log';
import type { GatewayReply } from '../transport/gateway';
import { pollUntilDone } from './schedule';
import { TaskFailedError } from './taskFailedError';
import { getTaskJson, isEndpointMissing, isTransientOrUnknownTask } from './taskQuery';
import {
  isUpstreamStillRetrying,
  readTaskDetailStatus,
  readTaskFailure,
  readTaskMediaUrl,
  readTaskProgress,
  readTaskStatus,
  videoContentUrl,
  videoContentUrlFromReply,
} from './taskReply';
import { isFailureWord, isRunningWord, isSuccessWord, progressOfStage } from './taskWords';

const log = createLog('GenTask');

const noMediaText = '任务已成功，但未返回媒体 URL';

/** Hears percentages, with the reply that they came from. */
export type OnTaskProgress = (percent: number, reply: GatewayReply) => void;

const failureOf = (reply: unknown) => new TaskFailedError(`生成失败: ${readTaskFailure(reply)}`);

/**
 * A reply of the query path: the video's address, or null while the task runs; throws when it failed. This path may
 * give an address before its upstream is done, so an address alone doesn't end the task.
 */
export function interpretVideoQueryReply(
  reply: GatewayReply,
  onProgress?: OnTaskProgress,
  debugLabel?: string,
): string | null {
  const status = readTaskStatus(reply);
  const detailStatus = readTaskDetailStatus(reply);
  const progress = readTaskProgress(reply);
  const fallbackProgress = progress === undefined ? progressOfStage(detailStatus ?? status) : undefined;
  const url = readTaskMediaUrl(reply);
  if (debugLabel) {
    log.info(`[${debugLabel}] query poll`, {
      status,
      detailStatus,
      progress,
      fallbackProgress,
      hasMediaUrl: url !== undefined,
      result: reply,
    });
  }
  const shown = progress ?? fallbackProgress;
  if (shown !== undefined) onProgress?.(shown, reply);

  if (isSuccessWord(detailStatus) || isSuccessWord(status)) {
    onProgress?.(100, reply);
    if (!url) throw new Error('Veo 任务已完成，但未返回 video_url');
    return url;
  }
  if (isFailureWord(status)) {
    if (isUpstreamStillRetrying(reply, status)) return null;
    throw failureOf(reply);
  }
  if (!url || isRunningWord(detailStatus) || isRunningWord(status)) return null;
  onProgress?.(100, reply);
  return url;
}

/** A reply of the videos path: the video's address, or null while the task runs; throws when it failed. */
export function interpretVideosReply(
  reply: GatewayReply,
  videosUrl: string,
  successFallbackUrl?: string,
  onProgress?: OnTaskProgress,
): string | null {
  const progress = readTaskProgress(reply);
  if (progress !== undefined) onProgress?.(progress, reply);
  const status = readTaskStatus(reply);
  const detailStatus = readTaskDetailStatus(reply);
  if (isSuccessWord(detailStatus) || isSuccessWord(status)) {
    onProgress?.(100, reply);
    const url = readTaskMediaUrl(reply) ?? videoContentUrlFromReply(reply, videosUrl) ?? successFallbackUrl;
    if (!url) throw new Error(noMediaText);
    return url;
  }
  if (!isFailureWord(status) || isUpstreamStillRetrying(reply, status)) return null;
  throw failureOf(reply);
}

interface PollTiming {
  maxAttempts?: number;
  /** Milliseconds between attempts, in place of the schedule's. */
  interval?: number;
  onProgress?: OnTaskProgress;
}

/** Polls one query address until the video is there. */
export function pollVideoTask({
  apiKey,
  queryUrl,
  successFallbackUrl,
  maxAttempts,
  interval,
  onProgress,
}: PollTiming & { apiKey: string; queryUrl: string; successFallbackUrl?: string }): Promise<string> {
  return pollUntilDone({
    kind: 'video',
    attempts: maxAttempts,
    interval,
    ask: async () => {
      const reply = await getTaskJson(queryUrl, apiKey, { isTransient: isTransientOrUnknownTask });
      return interpretVideosReply(reply, queryUrl, successFallbackUrl, onProgress) ?? undefined;
    },
  });
}

/** Polls the query path of the video API, and its videos path where a gateway doesn't serve the first. */
export function pollVideoQueryTask({
  apiKey,
  baseUrl,
  taskId,
  maxAttempts,
  interval,
  onProgress,
  debugLabel,
}: PollTiming & {
  apiKey: string;
  baseUrl: string;
  taskId: string;
  /** Turns on log lines of every reply. */
  debugLabel?: string;
}): Promise<string> {
  const id = encodeURIComponent(taskId);
  const queryUrl = `${baseUrl}/v1/video/query?id=${id}`;
  const videosUrl = `${baseUrl}/v1/videos/${id}`;
  const successFallbackUrl = videoContentUrl(baseUrl, taskId);
  let path: 'query' | 'videos' = 'query';

  const debug = (text: string, ...details: unknown[]) => {
    if (debugLabel) log.warn(`[${debugLabel}] ${text}`, ...details);
  };

  async function askVideos(attempt: number) {
    try {
      const reply = await getTaskJson(videosUrl, apiKey);
      return interpretVideosReply(reply, videosUrl, successFallbackUrl, onProgress) ?? undefined;
    } catch (error) {
      debug(`/v1/videos poll error #${attempt + 1}`, error);
      if (!isEndpointMissing(error)) throw error;
      path = 'query';
      return undefined;
    }
  }

  return pollUntilDone({
    kind: 'video',
    attempts: maxAttempts,
    interval,
    ask: async attempt => {
      if (path === 'videos') return askVideos(attempt);
      try {
        const reply = await getTaskJson(queryUrl, apiKey);
        return interpretVideoQueryReply(reply, onProgress, debugLabel) ?? undefined;
      } catch (error) {
        debug(`poll error #${attempt + 1}`, error);
        if (!isEndpointMissing(error)) throw error;
      }
      debug('fallback to /v1/videos', { taskId, queryUrl, videosUrl });
      path = 'videos';
      return askVideos(attempt);
    },
  });
}
