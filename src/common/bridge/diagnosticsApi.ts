import type { Diagnostic } from '../diagnostic';

/** What the host notes when a process dies or the page never draws. The next page that runs reports it. */
export interface CrashMarker {
  incidentUid: string;
  kind: 'child' | 'renderer' | 'blank_screen';
  reason: string;
  exitCode?: number;
  processType?: string;
  /** The host reloaded the page or started anew. */
  recovered: boolean;
  appUptimeMs: number;
  occurredAt: number;
  diagnostic: Diagnostic;
}

export interface GpuMode {
  gpu_crashes: number;
  gpu_skia?: string;
  gpu_impl?: string;
  sw_render?: boolean;
}

declare module './api' {
  interface HostApi {
    peekCrashMarkers(): Promise<CrashMarker[]>;
    clearCrashMarkers(incidentUids: string[]): Promise<{ success: boolean }>;
    getMainDiagnostic(): Promise<Diagnostic>;
    getGpuMode(): Promise<GpuMode>;
    /**
     * What the page has open, for the marker of a crash after which it can't be asked, and whether the maker wants no
     * statistics.
     */
    syncCanvasContext(
      context: Diagnostic['canvas'] & { quality_tier?: string; telemetry_off?: boolean },
    ): void;
  }
}
