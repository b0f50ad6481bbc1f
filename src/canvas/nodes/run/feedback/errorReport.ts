import type { AccountUser } from '@/account/records';
import type { CanvasNodeData } from '@/canvas/model/records';
import { maskSecrets } from '@/common/redact';
import { version } from '../../../../../package.json';
import { chosenLooks, runRecordOf } from '../runFacts';

interface Submission {
  user: Pick<AccountUser, 'apiId'> & Partial<AccountUser>;
  reportText: string;
  userNote?: string;
}

interface Failure {
  feature: string;
  nodeId?: string;
  modelId?: string;
  modelName?: string;
  taskType?: string;
  mode?: string;
  paramsSummary?: string;
  errorMessage?: string;
  errorRawMessage?: string;
  errorRawDetails?: string;
}

/** A report as the account site's feedback endpoint takes it: no text is missing, and none holds a key. */
export type NodeErrorReport = ReturnType<typeof buildFeatureErrorReport>;

/** The report about a failure of a workbench. Its task counts as speech unless another is named. */
export function buildFeatureErrorReport({ user, taskType = 'tts', ...given }: Submission & Failure) {
  const text = (value = '') => maskSecrets(value);
  return {
    type: 'node_error',
    api_id: user.apiId,
    display_name: user.display_name || user.username || '',
    email: user.email ?? '',
    phone: user.phone ?? '',
    node_id: given.nodeId ?? '',
    model_id: given.modelId ?? '',
    model_name: given.modelName ?? '',
    feature: given.feature,
    task_type: taskType,
    mode: given.mode ?? '',
    params_summary: text(given.paramsSummary),
    error_message: text(given.errorMessage),
    error_raw_message: text(given.errorRawMessage),
    error_raw_details: text(given.errorRawDetails),
    report_text: text(given.reportText),
    user_note: text(given.userNote),
    app_version: version,
    client_submitted_at: Date.now(),
  };
}

export type AvatarRequest = ReturnType<typeof buildAvatarRequest>;

/** Somebody's wish for a digital human that there isn't yet. It goes the same way as the failures. */
export const buildAvatarRequest = (user: Submission['user'], note: string) => ({
  type: 'avatar_request',
  api_id: user.apiId,
  display_name: user.display_name || user.username || '',
  email: user.email ?? '',
  phone: user.phone ?? '',
  feature: '数字人形象需求',
  user_note: note.trim(),
  app_version: version,
  client_submitted_at: Date.now(),
});

export function buildNodeErrorReport({
  data,
  ...given
}: Submission & { nodeId: string; data: CanvasNodeData }): NodeErrorReport {
  const run = runRecordOf(data);
  const { modelName, mode, paramsSummary, errorMessage, errorRawMessage, errorRawDetails } = run;
  return buildFeatureErrorReport({
    ...given,
    modelName,
    mode,
    paramsSummary,
    errorMessage,
    errorRawMessage,
    errorRawDetails,
    modelId: run.apiModel,
    feature: run.viewModeName || chosenLooks(run).viewMode || mode || '',
    taskType: run.taskType ?? '',
  });
}

interface ComicPageFailure extends Pick<Failure, 'modelId' | 'errorMessage' | 'errorRawMessage'> {
  nodeId: string;
  pageNo: number;
  modelLabel?: string;
}

export function buildComicPageErrorReport({
  nodeId,
  pageNo,
  modelLabel,
  ...given
}: Submission & ComicPageFailure): NodeErrorReport {
  return buildFeatureErrorReport({
    ...given,
    nodeId: `${nodeId}#p${pageNo}`,
    modelName: modelLabel,
    feature: '一键漫画',
    taskType: 'COMIC_PAGE',
    mode: 'IMAGE',
    paramsSummary: `第 ${pageNo} 页`,
  });
}
