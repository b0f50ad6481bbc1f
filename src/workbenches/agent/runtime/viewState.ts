import type { QelState, QelStateAnswer, RuntimeInstallProgress } from '@/common/agent/records';
import { errorMessage } from '@/common/errors';

export interface QelViewState extends QelState {
  runtimeInstalled: boolean;
}

export const unknownState: QelViewState = {
  phase: 'stopped',
  url: null,
  port: null,
  error: null,
  runtimeVersion: null,
  incompatiblePlugins: [],
  configFingerprint: null,
  devUi: false,
  runtimeInstalled: false,
};

export function normalizeQelViewState(answer: Partial<QelStateAnswer>): QelViewState {
  const { incompatiblePlugins, configFingerprint, devUi } = answer;
  const { installing: _, ...state } = { ...unknownState, ...answer };
  return {
    ...state,
    incompatiblePlugins: Array.isArray(incompatiblePlugins) ? incompatiblePlugins : [],
    configFingerprint: typeof configFingerprint === 'string' ? configFingerprint : null,
    devUi: devUi === true,
  };
}

export type QelWorkspaceBody =
  'downloading' | 'not-installed' | 'incompatible' | 'webview' | 'failed' | 'starting' | 'idle';

export function selectWorkspaceBody({
  runtimeInstalled,
  phase,
  installing,
  incompatible,
  isStarting,
}: Pick<QelViewState, 'runtimeInstalled' | 'phase'> & {
  installing: RuntimeInstallProgress | null;
  /** There are incompatible plugins, and the user hasn't chosen to go on with them. */
  incompatible: boolean;
  isStarting: boolean;
}): QelWorkspaceBody {
  // An update goes on behind the agent that is in use.
  if (installing && !(runtimeInstalled && phase === 'ready')) return 'downloading';
  if (!runtimeInstalled) return 'not-installed';
  if (phase === 'ready') return incompatible ? 'incompatible' : 'webview';
  if (phase === 'failed') return incompatible ? 'incompatible' : 'failed';
  return phase === 'starting' || isStarting ? 'starting' : 'idle';
}

/** The user's text for a refused or failed request to the host. */
export const cleanHostErrorMessage = (error: unknown): string =>
  errorMessage(error, '')
    .replace(/^(\s*Error:)+/, '')
    .trim() || '启动TavrelAgent 失败（未知原因）';

const knownFailures: [RegExp, string][] = [
  [/^启动超时/, 'TavrelAgent 启动超时了'],
  [/^TavrelAgent 进程退出/, 'TavrelAgent 进程意外退出'],
  [/^配置自检失败/, 'TavrelAgent 的配置自检没过'],
  [/自检失败/, 'TavrelAgent 的启动自检没过'],
];

export interface StartFailure {
  headline: string;
  detail?: string;
}

export function classifyStartFailure(text: string | null): StartFailure {
  const detail = text?.trim();
  const [, headline = 'TavrelAgent 启动失败'] =
    knownFailures.find(([known]) => known.test(detail ?? '')) ?? [];
  return { headline, ...(detail && { detail }) };
}

/** The failure of a start, whether the host or the view has noticed it. */
export const failureText = ({ phase, error }: QelViewState, local: string | null): string | null =>
  (phase === 'failed' && error) || local || error;
