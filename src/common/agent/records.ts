import type { ReasoningEffort, TextModelApi } from '../textProtocols';

export interface QelModelSpec {
  /** The gateway's name for the model. */
  id: string;
  api: TextModelApi;
  name?: string;
  supportsImage?: boolean;
  /** Level → what the gateway wants to read. Only "off" may have nothing. */
  reasoningEfforts?: Partial<Record<ReasoningEffort, string | null>>;
  /** How the model marks its thinking; for "openai-chat". */
  thinkingFormat?: string;
}

export interface QelFeatures {
  schedule: boolean;
  webSearch: boolean;
  devContext: boolean;
}

export const noAgentFeatures: QelFeatures = { schedule: false, webSearch: false, devContext: false };

/** With what the agent runtime is started. */
export interface QelStartParams {
  apiKey: string;
  /** Ends with "/v1". */
  gatewayBaseUrl: string;
  models: QelModelSpec[];
  /** For new conversations; the runtime's own choice without it. */
  defaultModelId?: string;
  shellEnabled: boolean;
  features?: QelFeatures;
  locale: 'zh' | null;
}

/** A plugin that this runtime can't use. */
export interface IncompatiblePlugin {
  /** The plugin's package. */
  id: string;
  /** Modules that its code asks for and nothing provides. */
  missing: string[];
  reason?: string;
}

export interface QelState {
  phase: 'stopped' | 'starting' | 'ready' | 'failed';
  /** Where the studio's window finds the agent's page, while it is ready. */
  url: string | null;
  port: number | null;
  error: string | null;
  runtimeVersion: string | null;
  incompatiblePlugins: IncompatiblePlugin[];
  /** Tells whether the runtime has the present settings. */
  configFingerprint: string | null;
  devUi: boolean;
}

export interface RuntimeInstallProgress {
  stage: 'manifest' | 'space' | 'downloading' | 'verifying' | 'extracting' | 'smoke' | 'done';
  receivedBytes: number;
  totalBytes: number;
}

/** What the page hears of the runtime, installed or not. */
export interface QelStateAnswer extends QelState {
  runtimeInstalled: boolean;
  installing: RuntimeInstallProgress | null;
}

/** How the installation or removal of a plugin went. */
export interface PluginOpResult {
  /** "not-a-plugin": it is installed, but the runtime won't load it. "failed": also when it was cancelled. */
  kind: 'ok' | 'not-a-plugin' | 'pnpm-missing' | 'failed';
  name?: string;
  detail?: string;
}
