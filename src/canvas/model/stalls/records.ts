/** The size and the state of the canvas during a stall. */
export interface CanvasContext {
  view?: string;
  nodeCount?: number;
  edgeCount?: number;
  zoom?: number;
  imageNodeCount?: number;
  videoNodeCount?: number;
  audioNodeCount?: number;
  embeddedMediaMb?: number;
}

/** The page's work during a stall. */
export interface Activity {
  rendered?: number;
  mountBurst?: number;
  decodeActive?: number;
  decodeWaiting?: number;
  videoMounted?: number;
  videoPlaying?: number;
  recentOps?: string;
  recentLongTasks?: string;
  recentLoafs?: string;
  topScript?: string;
  foreignLongTasks?: number;
}

/** Times are those of `performance.now()`; `lengthMs` is how long the trouble that ended then had lasted. */
export interface ActivityProbes {
  getRenderedNodes?(): number | undefined;
  getMountBurst?(at: number, lengthMs: number): number;
  getDecodeSnapshot?(): { active: number; waiting: number } | undefined;
  getVideoSnapshot?(): { mounted: number; playing: number } | undefined;
  getRecentOps?(at: number): string;
  getRecentLongTasks?(at: number): string;
  getRecentLoafs?(at: number): string;
  getTopScript?(at: number, lengthMs: number): string | undefined;
  getForeignLongTasks?(at: number, lengthMs: number): number;
  /** Brings in what the browser has measured but not yet told. */
  drainObservations?(): void;
}

export interface StallReport extends Activity {
  stallMs: number;
  context: CanvasContext;
  softwareRender: boolean;
  jsHeapUsedMb?: number;
}

export type StallSample = Omit<StallReport, 'context'> & CanvasContext;

/** From this length on, a stall is an incident of its own. */
export const heavyFreezeMs = 1500;
