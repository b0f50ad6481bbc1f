/** The sections that the diagnostics of a freeze and of a janky gesture share. */
import type { Diagnostic } from '@/common/diagnostic';
import type { Activity, CanvasContext } from './records';

export const rounded = (value: number | undefined, decimals = 0) =>
  typeof value === 'number' ? Number(value.toFixed(decimals)) : undefined;

export const canvasSection = (sample: CanvasContext & Activity): Diagnostic['canvas'] => ({
  view: sample.view,
  node_count: sample.nodeCount,
  rendered: sample.rendered,
  embedded_mb: rounded(sample.embeddedMediaMb),
  zoom: rounded(sample.zoom, 2),
  image_nodes: sample.imageNodeCount,
  video_nodes: sample.videoNodeCount,
  audio_nodes: sample.audioNodeCount,
});

/** Long texts are cut when the diagnostic is sanitised. */
export const activitySection = (activity: Activity): Diagnostic['freeze'] => ({
  mount_burst: activity.mountBurst,
  decode_active: activity.decodeActive,
  decode_waiting: activity.decodeWaiting,
  video_mounted: activity.videoMounted,
  video_playing: activity.videoPlaying,
  recent_ops: activity.recentOps,
  recent_long_tasks: activity.recentLongTasks,
  recent_loaf: activity.recentLoafs,
  top_script: activity.topScript?.slice(0, 120),
});

/** How long the host had run, `ageMs` ago. Negative when it hadn't started yet. */
export function uptimeBefore({ session }: Diagnostic, ageMs: number): number | undefined {
  const uptime = session?.app_uptime_ms;
  return typeof uptime === 'number' ? uptime - Math.max(0, ageMs) : undefined;
}
