import { isRecord } from './isRecord';
import { textForOthers } from './redact';

/** What a report may say about the machine and the page, by section. Whatever else stands in a section is left out. */
const allowedFields = {
  device: [
    'main_rss_mb',
    'renderer_rss_mb',
    'renderer_rss_peak_mb',
    'gpu_rss_mb',
    'system_free_mb',
    'system_total_mb',
    'js_heap_mb',
    'sw_render',
    'gpu_compositing',
    'gpu_driver',
    'quality_tier',
  ],
  canvas: [
    'view',
    'node_count',
    'edge_count',
    'image_nodes',
    'video_nodes',
    'audio_nodes',
    'rendered',
    'embedded_mb',
    'zoom',
  ],
  session: [
    'app_uptime_ms',
    'exit_code',
    'process_type',
    'service_name',
    'tdr_recent',
    'boot_load_ms',
    'boot_alive_timeout_ms',
    'incident_seq',
  ],
  error: ['name', 'message', 'frame', 'repeats'],
  freeze: [
    'stall_ms',
    'window_hits',
    'mount_burst',
    'decode_active',
    'decode_waiting',
    'video_mounted',
    'video_playing',
    'recent_ops',
    'recent_long_tasks',
    'recent_loaf',
    'top_script',
    'foreign_long_tasks',
  ],
  jank: [
    'kind',
    'duration_ms',
    'frames',
    'long_frames',
    'max_frame_ms',
    'p95_frame_ms',
    'avg_fps',
    'dpr',
    'viewport_px',
    'quality',
    'severe_gestures',
  ],
} as const;

type Sections = {
  -readonly [Section in keyof typeof allowedFields]?: Partial<
    Record<(typeof allowedFields)[Section][number], unknown>
  >;
};

export interface Diagnostic extends Sections {
  /** The user's last steps. */
  breadcrumbs?: readonly { t: string; kind: string; detail: string }[];
}

function cleanValue(value: unknown): unknown {
  if (typeof value === 'string') return textForOthers(value).slice(0, 256);
  return typeof value === 'boolean' || Number.isFinite(value) ? value : undefined;
}

export function sanitizeDiagnostic({ breadcrumbs, ...given }: Diagnostic): Diagnostic {
  const clean: Record<string, unknown> = { ...given };
  for (const [name, fields] of Object.entries(allowedFields)) {
    const section = clean[name];
    const kept = isRecord(section)
      ? fields.map(field => [field, cleanValue(section[field])]).filter(([, value]) => value !== undefined)
      : [];
    if (kept.length > 0) clean[name] = Object.fromEntries(kept);
    else delete clean[name];
  }
  if (Array.isArray(breadcrumbs))
    clean.breadcrumbs = breadcrumbs.map(step => ({ ...step, detail: cleanValue(step?.detail) }));
  return clean;
}
