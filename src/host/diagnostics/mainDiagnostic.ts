/*
 * Assembles diagnostics from the breadcrumbs, memory samples, canvas state and last GPU answer.
 * The light form carries steps, memory and uptime. The full form builds on it, adds GPU, canvas
 * and system memory, and is sanitised as a whole at the end.
 */
import { freemem, totalmem } from 'node:os';
import { type Diagnostic, sanitizeDiagnostic } from '@/common/diagnostic';
import type { Breadcrumbs } from './breadcrumbs';
import type { CanvasContext } from './canvasContext';
import { describeGpuMode, summarizeGpuInfo } from './gpu';
import type { MemorySamples } from './processMemory';
import type { GpuInfo } from './records';

export interface DiagnosticSources {
  breadcrumbs: Breadcrumbs;
  memory: MemorySamples;
  canvasContext: CanvasContext;
  lastGpu(): GpuInfo | undefined;
}

const reportedSteps = 20;

/**
 * Measured on a monotonic clock, so a change of the system time does not distort it.
 */
export const appUptimeMs = () => Math.round(performance.now());
const megabytes = (bytes: number) => Math.round(bytes / 1024 ** 2);

/** The host's part of a report, to which a page adds its own findings. */
export function lightDiagnostic({ breadcrumbs, memory }: DiagnosticSources): Diagnostic {
  // The list runs from oldest to newest, so the negative slice takes the latest 20 of at most 50
  // steps.
  const steps = breadcrumbs.list().slice(-reportedSteps);
  return {
    ...(steps.length > 0 && { breadcrumbs: steps }),
    device: memory.metrics(),
    session: { app_uptime_ms: appUptimeMs() },
  };
}

/** Made of what is known already: after a crash there may be nobody left to ask. */
export function buildDiagnostic(sources: DiagnosticSources, extra: Pick<Diagnostic, 'session'> = {}) {
  const light = lightDiagnostic(sources);
  // May be undefined when no GPU answer is held, which leaves the GPU fields undefined. The crash
  // count of 0 passed to describeGpuMode has no effect, as only sw_render is read from the result.
  const gpu = sources.lastGpu();
  const { canvas, qualityTier } = sources.canvasContext.read();
  // The caller's session fields come last and win over the light ones, so exit_code joins
  // app_uptime_ms instead of replacing the session.
  return sanitizeDiagnostic({
    ...light,
    device: {
      ...light.device,
      renderer_rss_peak_mb: sources.memory.rendererPeakMb(),
      sw_render: describeGpuMode(gpu, 0).sw_render,
      gpu_compositing: gpu?.featureStatus.gpu_compositing,
      gpu_driver: summarizeGpuInfo(gpu).gpu_driver,
      quality_tier: qualityTier,
      system_free_mb: megabytes(freemem()),
      system_total_mb: megabytes(totalmem()),
    },
    canvas,
    session: { ...light.session, ...extra.session },
  });
}
