import { isRecord } from '../isRecord';
import type { HostResult } from '../results';

export type UpdateEvent =
  | { type: 'checking' | 'not-available' }
  | { type: 'available' | 'downloaded'; version: string }
  | { type: 'download-progress'; percent: number; transferred: number; total: number; speed: number }
  | { type: 'error'; message: string };

/** A downloaded update whose installation has not been confirmed. */
export interface PendingUpdate {
  version: string;
  downloadedAt: number;
  installAttempts: number;
  /** 0: never. */
  lastAttemptAt: number;
}

export interface UpgradeMethods {
  inApp?: boolean;
  tencentDownload?: boolean;
  /** Download without a word, and install when the studio quits. */
  silent?: boolean;
}

export interface UpdateMirror {
  name?: string;
  url?: string;
}

/** What the release service says about a version. */
export interface UpdateCheckAnswer {
  hasUpdate?: boolean;
  version?: string;
  currentVersion?: string;
  releaseDate?: string;
  mandatory?: boolean;
  changelog?: string | string[];
  /** For a download by hand. */
  downloadUrl?: string;
  fileName?: string;
  feedBaseUrl?: string;
  upgradeMethods?: UpgradeMethods;
  forceUpgrade?: { required?: boolean; minVersion?: string };
  strategies?: { mirrors?: UpdateMirror[] }[];
}

export interface UpdateInfo {
  hasUpdate: boolean;
  version: string;
  currentVersion: string;
  releaseDate?: string;
  mandatory: boolean;
  changelog: string;
  releaseNotes: string;
  downloadUrl: string;
  fileName: string;
  feedBaseUrl: string;
  upgradeMethods: UpgradeMethods;
  files: { url: string; size: number }[];
}

export interface FailedUpdateCheck {
  hasUpdate: false;
  currentVersion: string;
  error: string;
}

/** The lowest version that the release service last allowed. It never expires. */
export interface ForceUpgradeCache {
  minRequiredVersion: string;
  checkedAt: number;
}

export interface UpdateStatus {
  updateAvailable: boolean;
  downloadedUpdate: boolean;
  currentVersion: string;
  updateInfo: Pick<UpdateInfo, 'version' | 'releaseDate' | 'releaseNotes'> | null;
}

export const updateCheckPath = (version: string, platform: string) =>
  `/api/update/check?${new URLSearchParams({ version, platform })}`;

/** Throws on a refusal, and on the login page of a hotel's network: neither says that there is no update or no minimum. */
export function readUpdateCheckAnswer(body: unknown): UpdateCheckAnswer {
  if (isRecord(body) && body.success !== false) return body;
  throw new Error('更新服务的回答无法识别');
}

export const changelogText = (changelog: UpdateCheckAnswer['changelog']) =>
  Array.isArray(changelog) ? changelog.join('\n') : (changelog ?? '');

declare module './api' {
  interface HostApi {
    getCurrentVersion(): Promise<string>;
    getModuleVersion(): Promise<{ version: string; appVersion: string }>;
    /** Null in the browser edition. */
    checkForUpdates(): Promise<UpdateInfo | FailedUpdateCheck | null>;
    getUpdateStatus(): Promise<UpdateStatus>;
    /** Answers once the download has begun; events tell the rest. */
    downloadUpdate(options?: { silent?: boolean }): Promise<HostResult>;
    installUpdate(): Promise<HostResult>;
    onUpdateEvent(listener: (event: UpdateEvent) => void): Unsubscribe;
    readPendingUpdate(): Promise<(PendingUpdate & { logPath: string }) | null>;
    clearPendingUpdate(): Promise<HostResult>;
    readForceUpgradeCache(): Promise<ForceUpgradeCache | null>;
    writeForceUpgradeCache(cache: ForceUpgradeCache): Promise<HostResult>;
    clearForceUpgradeCache(): Promise<HostResult>;
    quit(): void;
  }
}
