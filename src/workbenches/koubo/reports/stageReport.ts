import { describeApiKeyForReport, type ReportIdentity } from '@/canvas/nodes/run/feedback/reportIdentity';
import { reportSections } from '@/canvas/nodes/run/feedback/reportSections';
import { formatGenerationTime } from '@/canvas/nodes/run/runFacts';
import { maskedError } from '@/models/errors/errorText';
import { version } from '../../../../package.json';
import { kouboChosenRoute } from '../model/predicates';
import { stageNames } from '../model/stageNames';
import type { KouboRoute } from '../records';

export type ReportedStage = keyof typeof stageNames;

interface Ordered {
  taskId?: string;
  /** A task that has failed is named here. */
  lastTaskId?: string;
}

interface StageFacts extends Ordered {
  updatedAt?: number;
  output?: object;
  /** Given for a long voice: each piece is a task of its own. */
  segments?: { segments: readonly (Ordered & { status: string })[] };
}

const taskOf = ({ taskId, lastTaskId }: Ordered) => taskId ?? lastTaskId;

function tasksOf({ segments, ...stage }: StageFacts): string {
  const failed = segments?.segments.filter(({ status }) => status === 'error') ?? [];
  return [stage, ...failed].flatMap(ordered => taskOf(ordered) ?? []).join('\n');
}

/** The part of a talking head's record that a report reads. */
export interface KouboReportSource {
  materials?: { portraitImage?: string; sourceVideo?: string };
  params?: {
    avatar?: { route?: KouboRoute; lipsync?: { sessionId?: string; identifiedAt?: number } };
    final?: { outputWidth?: number; outputHeight?: number };
  };
  stages: Record<ReportedStage, StageFacts>;
}

function avatarLines({ materials = {}, params = {}, stages }: KouboReportSource): string[] {
  const { lipsync = {} } = params.avatar ?? {};
  const { sessionId, identifiedAt } = lipsync;
  const { durationSec } = (stages.voice.output ?? {}) as { durationSec?: unknown };
  const seconds = typeof durationSec === 'number' && durationSec > 0 ? durationSec : undefined;
  const windowEnd = seconds && Math.max(2000, Math.min(60_000, Math.floor(1000 * seconds)));
  return [
    `线路：${kouboChosenRoute({ materials, params }) === 'lipsync' ? '视频生成' : '图片生成'}`,
    `人像图：${materials.portraitImage ? '有' : '无'}`,
    ...(seconds ? [`音频时长：${seconds}s`] : []),
    ...(sessionId ? [`人脸会话：…${sessionId.slice(-8)}`] : []),
    ...(identifiedAt ? [`识别时间：${formatGenerationTime(identifiedAt)}`] : []),
    ...(windowEnd ? [`音频窗口：0–${windowEnd}ms（插入点 0）`] : []),
  ];
}

function keyLines(koubo: KouboReportSource, stage: ReportedStage): string[] {
  if (stage === 'avatar') return avatarLines(koubo);
  if (stage === 'subtitle') return ['识别引擎：whisper-large'];
  const { outputWidth, outputHeight } = koubo.params?.final ?? {};
  return stage === 'final' && outputWidth && outputHeight ? [`输出尺寸：${outputWidth}×${outputHeight}`] : [];
}

interface StageReport extends ReportIdentity {
  koubo: KouboReportSource;
  stage: ReportedStage;
  stageName?: string;
  friendly: string;
  maskedRaw?: string;
  appVersion?: string;
}

/** A report on a failed stage, for a technician. */
export function buildKouboStageReport(report: StageReport): string {
  const {
    koubo,
    stage,
    stageName = stageNames[stage],
    maskedRaw = '',
    appVersion,
    userId,
    keyLabel,
  } = report;
  const friendly = report.friendly.trim();
  const facts = koubo.stages[stage];
  return reportSections([
    ['阶段', stageName],
    ['提示信息', friendly],
    ['原始错误', maskedRaw.trim() === friendly ? undefined : maskedRaw],
    ['任务号', tasksOf(facts)],
    ['关键参数', keyLines(koubo, stage).join('\n')],
    ['时间', formatGenerationTime(facts.updatedAt)],
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
    ['应用版本', appVersion],
  ]);
}

function readIdentity(): ReportIdentity {
  try {
    return describeApiKeyForReport('parlo');
  } catch {
    return {};
  }
}

/** The report of a failed stage, or of any other failure of these windows. */
export async function composeFailureReport({
  error,
  friendly,
  koubo,
  stage,
}: {
  error: string;
  friendly: string;
  koubo?: KouboReportSource;
  stage?: ReportedStage;
}): Promise<string> {
  const raw = error.trim();
  const maskedRaw = raw && raw !== friendly ? maskedError(raw) : '';
  const identity = readIdentity();
  if (koubo && stage)
    return buildKouboStageReport({ koubo, stage, friendly, maskedRaw, appVersion: version, ...identity });
  const { userId, keyLabel } = identity;
  const who = reportSections([
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
  ]);
  return [friendly, maskedRaw, who].filter(Boolean).join('\n\n');
}
