import { errorMessage } from './errors';
import { maskSecrets } from './redact';

export type LogLevel = 'info' | 'warn' | 'error' | 'console';

/** The components that write log lines. Every line begins with its component's tag in brackets. */
export const logTags = [
  'AccountInspect',
  'Announcements',
  'ApiProxy',
  'ApiRequest',
  'AppContent',
  'ArkAsset',
  'AudioConcat',
  'COS',
  'CheckUpdate',
  'Clipboard',
  'CloudProjectsModal',
  'CollageEditor',
  'ComicExport',
  'ComicImagesExport',
  'ComicMediaInsert',
  'ComicReference',
  'Conversation',
  'CosyVoice WebSocket',
  'DatabaseManager',
  'DirectorDesk',
  'Editor',
  'ForceUpgrade',
  'FrameExtractor',
  'FreeSliceModal',
  'GeminiImage',
  'GenTask',
  'GptImage',
  'GrokVideo',
  'ImageEditSourcePicker',
  'ImageEditor',
  'LatestVersionInfo',
  'LongStripViewfinder',
  'LowCostFallback',
  'InlinePromptEditor',
  'Midjourney',
  'Midjourney imagine',
  'MusicHost',
  'NodeContextMenu',
  'NodeLibrary',
  'NodeWaveformPlayer',
  'PanoramaAsset',
  'PanoramaCapture',
  'PanoramaNode',
  'PanoramaViewer',
  'Parlo Minimax H3',
  'Parlo Seedance',
  'ProjectFile',
  'QelSprite',
  'QwenTTS',
  'ReferencePickLayer',
  'RunningHub image',
  'RunningHub submit',
  'RetouchCanvas',
  'SD Seedance',
  'SD素材',
  'ScanLoginTab',
  'SeedreamOfficial',
  'SmsLogin',
  'Storage',
  'StorageService',
  'TOS',
  'ToolboxEditModal',
  'Update',
  'UpdateDialog',
  'UpdateService',
  'UserService',
  'VideoEditor',
  'VideoFrameMenu',
  'VideoPlayer',
  'VideoTranscode',
  'WeChatMPScan',
  'WeChatOAuth',
  'WebSocket TTS',
  'WindowControls',
  'account',
  'aiModels',
  'adminApi',
  'assetDb',
  'avatar/portraitFit',
  'avatarDb',
  'avatarLibrary',
  'assetLibrary',
  'assets',
  'appCache',
  'backfill',
  'bootMaintenance',
  'bridge',
  'canvas',
  'canvasCommands/emotion',
  'canvasSafeMedia',
  'cloudMedia',
  'cloudSync',
  'comicConfig',
  'koubo',
  'videoJobs',
  'videoAssets',
  'copyImageToClipboard',
  'crossProject',
  'cutProjectStore',
  'downloadNodeMedia',
  'depthVideo',
  'dockPresets',
  'elementEdit',
  'emotion',
  'emotionConfig',
  'error.rules',
  'export',
  'exportProject',
  'faceDetect',
  'feature-config',
  'frame-price',
  'framePrice',
  'generation',
  'handleOpenProject',
  'hostAssets',
  'hostCanvas',
  'imageOutput',
  'imagePixels',
  'imageTools',
  'jianying',
  'layerSplit',
  'listAllProjectIds',
  'listAllProjectMetas',
  'loadProject',
  'lumaro',
  'main',
  'media-gc',
  'mediaConstraints',
  'mediaDuration',
  'mediaPresence',
  'mediaStore',
  'model-groups',
  'nodeWork',
  'openLocalLocation',
  'music',
  'music/jobRunner',
  'music/media',
  'musicSongs',
  'musicStore',
  'orders',
  'originality',
  'mkt/payment',
  'payment',
  'pendingClips',
  'paymentService',
  'persistImageBlob',
  'presence',
  'projectCloudSync',
  'projectCuts',
  'projectDiskMirror',
  'projectPersistence',
  'projects',
  'projectsIndexMirror',
  'qel',
  'qel画布',
  'remoteMediaSync',
  'remoteProjectWatch',
  'resizeImage',
  'saveCanvasAsNewProject',
  'saveCurrentProject',
  'saveProject',
  'seed-audio',
  'shell',
  'sliceGridFill',
  'sounds',
  'storage',
  'storageService',
  'text-model',
  'text-models',
  'thumbnail',
  'studioStore',
  'toolbox',
  'toolboxStore',
  'toolboxes',
  'ttsHistory',
  'uploadQueue',
  'useMessages',
  'chat',
  'useDownscaledImage',
  'useHomeCloud',
  'useForceUpgrade',
  'useProjectActions',
  'voiceRoleService',
  'voices',
  'webAccountData',
  'web.media',
  'webProjectRevs',
  'webProjects',
  'window-lifecycle',
  '创作广场',
  '恢复任务失败',
  '一键复用',
  '整组执行',
  '参考素材漂移',
  '全素材授权',
  '授权发送',
  '对口型',
  '报价',
  '新建项目',
  '真人素材§4.8',
  '诊断/feature-config',
  '重复下发拦截',
  '音色目录',
  '项目包导出',
  '折叠堆卡面',
] as const;

export type LogTag = (typeof logTags)[number];

export type LogSink = (level: LogLevel, tag: string, message: string) => void;

let isConsoleQuiet = false;

/** Leaves only errors on the console, for a process that people start in a terminal. */
export function quietenConsole(): void {
  isConsoleQuiet = true;
}

const writeToConsole: LogSink = (level, tag, message) => {
  if (isConsoleQuiet && level !== 'error') return;
  const write = level === 'error' ? console.error : level === 'warn' ? console.warn : console.info;
  write(`[${tag}] ${message}`);
};

let sinks: LogSink[] = [writeToConsole];

/** Sends every later log line to one more place; answers how to stop that. */
export function addLogSink(sink: LogSink): () => void {
  sinks = [...sinks, sink];
  return () => {
    sinks = sinks.filter(other => other !== sink);
  };
}

function describe(part: unknown): string {
  if (typeof part === 'string') return part;
  if (part instanceof Error) return errorMessage(part, part.name);
  try {
    return JSON.stringify(part) ?? String(part);
  } catch {
    return String(part);
  }
}

/** One masked line. Components use `createLog`; this is for lines whose tag comes from elsewhere. */
export function writeLogLine(level: LogLevel, tag: string, ...parts: unknown[]): void {
  const message = maskSecrets(parts.map(describe).join(' '));
  for (const sink of sinks) {
    try {
      sink(level, tag, message);
    } catch {
      // A log that can't be written must not fail what it reports on.
    }
  }
}

export interface Log {
  info(...parts: unknown[]): void;
  warn(...parts: unknown[]): void;
  error(...parts: unknown[]): void;
}

/** Writes masked lines under one tag. */
export function createLog(tag: LogTag): Log {
  return {
    info: (...parts) => writeLogLine('info', tag, ...parts),
    warn: (...parts) => writeLogLine('warn', tag, ...parts),
    error: (...parts) => writeLogLine('error', tag, ...parts),
  };
}
