import type { QelStartParams, QelState, QelStateAnswer, RuntimeInstallProgress } from '../agent/records';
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
    'qel.onCanvasCommand'(listener: (command: CanvasCommand) => void): () => void;
    'qel.replyCanvasCommand'(reply: CanvasCommandReply): Promise<void>;
    /** Null once an installation has ended. */
    'qel.onRuntimeProgress'(listener: (progress: RuntimeInstallProgress | null) => void): () => void;
  }
}
