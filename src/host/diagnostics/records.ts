import type { EventEmitter } from 'node:events';

/** How a process ended. */
export interface Departure {
  /** "clean-exit", "abnormal-exit", "killed", "crashed", "oom" or "launch-failed". */
  reason: string;
  exitCode?: number;
}

export interface ChildDeparture extends Departure {
  type: string;
  name?: string;
  serviceName?: string;
}

export interface ProcessMetric {
  /** "Browser" is the host itself, "Tab" a page's process. */
  type: string;
  pid: number;
  workingSetKb: number;
}

export interface GpuDevice {
  active?: boolean;
  vendorId?: number;
  deviceId?: number;
  vendorString?: string;
  deviceString?: string;
  driverVersion?: string;
}

export interface GpuInfo {
  featureStatus: Record<string, string>;
  devices: GpuDevice[];
  auxAttributes: Record<string, unknown>;
  modelName?: string;
  modelVersion?: string;
}

export interface Display {
  width: number;
  height: number;
  scaleFactor: number;
  isPrimary?: boolean;
}

export interface ConsoleMessage {
  /** 0 log, 1 warn, 2 error, 3 info. */
  level: number;
  text: string;
  source: string;
  line: number;
}

export interface MainWindowEvents {
  loadStarted: [];
  /** The main frame shows another document. */
  navigated: [];
  loaded: [];
  loadFailed: [address: string];
  startupScriptFailed: [path: string, stack: string];
  console: [ConsoleMessage];
  pageGone: [Departure];
  childGone: [ChildDeparture];
  closed: [];
}

/** The main window as the diagnostics need it. `host/shell` knows how. Nothing here waits long for a dead page. */
export interface WatchedWindow {
  events: EventEmitter<MainWindowEvents>;
  /** Past the cache, whether the page runs, hangs or is dead. */
  reload(): void;
  /** From its first call on, the end of the graphics process is noticed too. */
  readGpu(): Promise<GpuInfo>;
  /** The newest answer, without asking. */
  lastGpu(): GpuInfo | undefined;
  readDisplays(): Promise<Display[]>;
  readEngineVersion(): Promise<string>;
  listProcesses(): Promise<Omit<ProcessMetric, 'workingSetKb'>[]>;
  crashDumpFolder: string;
}
