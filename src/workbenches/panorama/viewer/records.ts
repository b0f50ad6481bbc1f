import type { CanvasNodeData } from '@/canvas/model/records';
import { firstFree } from '@/common/numbers';
import { trimmedText } from '@/common/texts';
import { type PanoramaMode, panoramaModeOf } from '../records';

/** What the viewer shows, and from where. */
export interface PanoramaViewerState {
  nodeId: string;
  mode: PanoramaMode;
  source: string;
  /** With both, the user may switch between the modes. */
  panoramaSource?: string;
  wideImageSource?: string;
  projection: 'equirectangular' | 'long-strip';
  /** Degrees in "ve720", radians in "long-strip". */
  yaw: number;
  /** Degrees. */
  pitch: number;
  fov: number;
}

export interface SphereView {
  /** Degrees, as often around as the user has turned. */
  yaw: number;
  pitch: number;
  /** From top to bottom, in degrees. */
  fov: number;
}

export const fovRange = { min: 35, max: 100 };
export const clampPitch = (pitch: number) => Math.min(80, Math.max(-80, pitch));
export const clampFov = (fov: number) => Math.min(fovRange.max, Math.max(fovRange.min, fov));
export const zoomPercent = (fov: number) => Math.round((75 / fov) * 100);

const numberOf = (value: unknown, fallback: number) => (Number.isFinite(value) ? Number(value) : fallback);

/** `shown` is what the request asks for; without it the node shows its own. */
export function viewerStateOf(nodeId: string, data: CanvasNodeData, shown = ''): PanoramaViewerState {
  const panoramaSource = trimmedText(data.panoramaSource) || undefined;
  const wideImageSource = trimmedText(data.wideImageSource) || undefined;
  const mode = panoramaModeOf(data.panoramaMode);
  const own = mode === 'long-strip' ? wideImageSource || panoramaSource : panoramaSource || wideImageSource;
  // The seam lies at 0: a visit that never was before begins in the picture's middle.
  const yaw = numberOf(data.panoramaYaw, 0) || 180;
  return {
    nodeId,
    mode,
    source: shown || own || '',
    // Another picture than the node's own has one form only.
    ...(!shown || shown === panoramaSource || shown === wideImageSource
      ? { panoramaSource, wideImageSource }
      : {}),
    projection: mode === 'long-strip' ? 'long-strip' : 'equirectangular',
    yaw: mode === 've720' ? yaw : (yaw * Math.PI) / 180,
    pitch: numberOf(data.panoramaPitch, 0),
    fov: clampFov(numberOf(data.panoramaFov, 75)),
  };
}

/** The same node in the other mode, in the same direction. */
export function inMode(state: PanoramaViewerState, mode: PanoramaMode): PanoramaViewerState {
  if (mode === state.mode) return state;
  const isStrip = mode === 'long-strip';
  return {
    ...state,
    mode,
    source: (isStrip ? state.wideImageSource : state.panoramaSource) || state.source,
    projection: isStrip ? 'long-strip' : 'equirectangular',
    yaw: isStrip ? (state.yaw * Math.PI) / 180 : (state.yaw * 180) / Math.PI,
  };
}

const wrap = (value: number, turn: number) => ((value % turn) + turn) % turn;
const heading = (degrees: number) =>
  ((Math.round(wrap(degrees, 360) * 10) / 10) % 360).toFixed(1).padStart(5, '0');

export function sphereHud({ yaw, pitch, fov }: SphereView): string {
  const tilt = Math.abs(pitch).toFixed(1).padStart(4, '0');
  return `HDG ${heading(yaw)}° · PITCH ${pitch < -0.05 ? '−' : ''}${tilt}° · FOV ${Math.round(fov)}°`;
}

const yawRatioOf = (radians: number) => wrap(radians / (2 * Math.PI), 1);
export const stripHud = (radians: number) => `YAW ${heading(360 * yawRatioOf(radians))}° · VFOV 52° · 取景器`;

/** A mannequin on a strip. */
export interface LongStripActor {
  id: string;
  name: string;
  /** Its place around the strip, from 0 to 1. */
  yawRatio: number;
  /** Where it stands, in the scene's units. */
  baseY: number;
  scale: number;
  color: string;
  rotationDeg: number;
}

export const actorColors = ['#f8fafc', '#67e8f9', '#fda4af', '#fde68a', '#86efac', '#c4b5fd'];

export const moveActor = (
  { yawRatio, baseY }: Pick<LongStripActor, 'yawRatio' | 'baseY'>,
  { x, y }: { x: number; y: number },
  width: number,
) => ({
  yawRatio: wrap(yawRatio - (x / width) * 0.35, 1),
  baseY: Math.min(80, Math.max(-220, baseY - 0.9 * y)),
});

export const newActor = (yaw: number, others: readonly LongStripActor[]): LongStripActor => ({
  id: `long-strip-actor-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`,
  name: `假人${firstFree(number => others.some(({ name }) => name === `假人${number}`))}`,
  yawRatio: yawRatioOf(yaw),
  baseY: -150,
  scale: 1,
  color: '#f8fafc',
  rotationDeg: 0,
});

export const captureFrames = {
  none: '整个画面',
  '16:9': '16:9',
  '9:16': '9:16',
  '2.35:1': '2.35:1',
} as const;
export type CaptureFrame = keyof typeof captureFrames;
export const frameShapes: Record<CaptureFrame, number | undefined> = {
  none: undefined,
  '16:9': 16 / 9,
  '9:16': 9 / 16,
  '2.35:1': 2.35,
};
