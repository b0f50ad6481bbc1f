import type {
  PluginOpResult,
  QelStartParams,
  QelState,
  QelStateAnswer,
  RuntimeInstallProgress,
} from '../agent/records';
import type { CanvasCommand, CanvasCommandReply } from '../canvasCommands';

/** An assistant of the chat, as an expert of the agent. */
export interface LegacyAssistant {
  id?: string;
  name: string;
  description?: string;
  systemPrompt: string;
}

/** Answers of maintenance, which never fail otherwise. */
export type QelAnswer<Payload extends object = object> =
  ({ ok: true } & Payload) | { ok: false; message: string };

export type RuntimeUpdateCheck = QelAnswer<{
  updateAvailable: boolean;
  installedVersion: string | null;
  latestVersion: string | null;
  totalBytes: number;
}>;

declare module './api' {
  interface HostApi {
    'qel.getState'(): Promise<QelStateAnswer>;
    'qel.onStateChanged'(listener: (state: QelState) => void): () => void;
    'qel.start'(params: QelStartParams): Promise<QelState>;
    'qel.stop'(): Promise<QelState>;
    'qel.restart'(params: QelStartParams): Promise<QelState>;
    'qel.getLogs'(): Promise<string[]>;
    /** Moves the agent's home aside. */
    'qel.resetHome'(): Promise<QelAnswer<{ backupName: string | null }>>;
    'qel.migrateExperts'(assistants: LegacyAssistant[]): Promise<{ migrated: number; skipped?: string }>;
    /** The agent works on this page's project from now on. */
    'qel.claimCanvas'(projectId: string | null): void;
    'qel.onCanvasCommand'(listener: (command: CanvasCommand) => void): () => void;
    'qel.replyCanvasCommand'(reply: CanvasCommandReply): Promise<void>;
    /** Rejects with the reason when it can't begin. */
    'qel.installPlugin'(target: string): Promise<PluginOpResult>;
    'qel.uninstallPlugin'(target: string): Promise<PluginOpResult>;
    /** Package → version. */
    'qel.listPlugins'(): Promise<Record<string, string>>;
    'qel.cancelPluginInstall'(): Promise<void>;
    'qel.getPluginBusy'(): Promise<boolean>;
    'qel.onInstallProgress'(listener: (line: string) => void): () => void;
    /** Forced, it also replaces an installed one. Rejects while another installation runs. */
    'qel.installRuntime'(options?: { force?: boolean }): Promise<QelAnswer>;
    'qel.cancelRuntimeInstall'(): Promise<void>;
    'qel.getRuntimeInstalling'(): Promise<RuntimeInstallProgress | null>;
    'qel.probeRuntimeManifest'(): Promise<QelAnswer<{ releaseVersion: string; totalBytes: number }>>;
    'qel.checkRuntimeUpdate'(): Promise<RuntimeUpdateCheck>;
    'qel.reinstallRuntime'(): Promise<QelAnswer>;
    /** Null once an installation has ended. */
    'qel.onRuntimeProgress'(listener: (progress: RuntimeInstallProgress | null) => void): () => void;
  }
}
