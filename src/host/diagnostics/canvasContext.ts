/*
 * Filters what the page says about its canvas down to a short list of harmless shapes and holds
 * the latest state for reports.
 */
import { isRecord } from '@/common/isRecord';

const allowedKeys = ['view', 'node_count', 'edge_count', 'image_nodes', 'video_nodes', 'audio_nodes'];

/**
 * Numbers must be finite. A string under view may hold only word characters and hyphens, so "my
 * canvas" is dropped for its space.
 */
function isAllowed([key, value]: [string, unknown]): boolean {
  if (!allowedKeys.includes(key)) return false;
  if (typeof value !== 'string') return Number.isFinite(value);
  return key === 'view' ? /^[\w-]{1,32}$/.test(value) : value.length <= 32;
}

/** Remembers what the page last said about its canvas. */
export function createCanvasContext() {
  let canvas: Record<string, unknown> = {};
  let qualityTier: string | undefined;
  let isTelemetryOff = false;
  return {
    read: () => ({ canvas, qualityTier }),
    isTelemetryOff: () => isTelemetryOff,
    sync(given: unknown): void {
      if (!isRecord(given)) return;
      isTelemetryOff = given.telemetry_off === true;
      const tier = given.quality_tier;
      if (typeof tier === 'string' && /^(auto|high|perf)$/.test(tier)) qualityTier = tier;
      // The canvas is replaced as a whole, so a key missing from this message is gone, while an
      // absent or unknown tier leaves the previous one standing.
      canvas = Object.fromEntries(Object.entries(given).filter(isAllowed));
    },
  };
}

export type CanvasContext = ReturnType<typeof createCanvasContext>;
