/*
 * Defines what a node stores while its film isn't ready and what a running job reports, and turns
 * both into something the view can show. The functions keep no state: they check a stored value,
 * word a progress, or merge the two download states.
 */
import type { ModelFileStatus } from '@/common/bridge/depthVideoApi';
import { isRecord } from '@/common/isRecord';

/** The record in a node until its film is ready. */
export interface DepthVideoRecord {
  sourceUrl: string;
  sourceNodeId: string;
  /** Why the last attempt has failed. */
  error?: string;
}

/**
 * Only a text `sourceUrl` is required. A missing node id becomes an empty text, and an empty error
 * is dropped, so `error` is present only with something to show.
 */
export function readDepthVideo(value: unknown): DepthVideoRecord | undefined {
  if (!isRecord(value) || typeof value.sourceUrl !== 'string') return undefined;
  const { sourceUrl, sourceNodeId, error } = value;
  return {
    sourceUrl,
    sourceNodeId: String(sourceNodeId ?? ''),
    ...(typeof error === 'string' && error && { error }),
  };
}

export interface DepthProgress {
  stage: 'extract' | 'depth' | 'encode';
  /** The progress in per cent, which never falls within a job. */
  percent: number;
  frame?: number;
  frameCount?: number;
  etaSeconds?: number;
}

export interface ModelReadinessView extends ModelFileStatus {
  label: string;
}

/**
 * Rounds before it splits, so 59.6 seconds become one minute and 0 seconds, not 60 seconds.
 */
function describeSeconds(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  return whole >= 60 ? `${Math.floor(whole / 60)} 分 ${whole % 60} 秒` : `${whole} 秒`;
}

export function describeDepthProgress({ stage, frame, frameCount, etaSeconds }: DepthProgress): string {
  if (stage === 'extract') return '正在读取视频画面';
  if (stage === 'encode') return '正在合成视频';
  const pieces = [
    frame !== undefined && frameCount && `第 ${frame} / ${frameCount} 帧`,
    etaSeconds !== undefined && `预计剩余 ${describeSeconds(etaSeconds)}`,
  ].filter(Boolean);
  return pieces.join(' · ') || '正在生成深度画面';
}

/**
 * Meant for a part that isn't ready: `idle` also counts as downloading, at 0 per cent.
 */
function describePart(name: string, { state, percent, error }: ModelFileStatus): ModelReadinessView {
  if (state === 'failed') return { state, percent, label: `${name}下载失败`, ...(error && { error }) };
  return { state: 'downloading', percent: state === 'idle' ? 0 : percent, label: `正在下载${name}` };
}

/** Combines the states of both downloads into one for the user. */
export function combineModelStatus(runtime: ModelFileStatus, depth: ModelFileStatus): ModelReadinessView {
  // Until the runtime is ready, the model's status stays hidden, even a failed one.
  if (runtime.state !== 'ready') return describePart('识别运行库', runtime);
  if (depth.state !== 'ready') return describePart('深度识别组件', depth);
  return { state: 'ready', percent: 100, label: '准备就绪' };
}
